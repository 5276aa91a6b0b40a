import { clock } from "../../base/dates/clock";
import { Delay } from "../../base/dates/Delay";
import { reportFailure } from "../../base/events/reportFailure";
import type { EmbedConfig } from "../../data/reports/getEmbedConfig";

interface Steps {
  fetch(): Promise<EmbedConfig>;
  /** Gives the new token to the report. */
  hand(token: string): Promise<void>;
}

// In milliseconds.
const LEAD = 500;
/** Between tokens that are over when they arrive. */
const PAUSE = 30_000;
const LONGEST_TIMER = 2 ** 31 - 1;

/** Renews an embedded report's token shortly before it ends, as long as it is started. */
export class TokenRenewal {
  #dueAt = 0;
  #wasOverOnArrival = false;
  readonly #delay = new Delay();
  /** Moves on with every stop: what an earlier turn asked for is dropped. */
  #turn = 0;

  constructor(
    first: EmbedConfig,
    private readonly steps: Steps,
  ) {
    this.#note(first);
  }

  /** A token that has ended meanwhile is renewed at once. */
  start(): void {
    this.stop();
    const renew = () => this.#renew().catch(reportFailure);
    const delay = this.#dueAt - clock.now();
    if (delay > 0) this.#delay.start(renew, Math.min(delay, LONGEST_TIMER));
    else void renew();
  }

  stop(): void {
    this.#turn += 1;
    this.#delay.cancel();
  }

  /** A failure ends the renewal until the next start. */
  async #renew(): Promise<void> {
    const turn = this.#turn;
    const config = await this.steps.fetch();
    if (turn !== this.#turn) return;
    await this.steps.hand(config.embedToken.token);
    this.#note(config);
    if (turn === this.#turn) this.start();
  }

  #note({ minutesToExpiration }: EmbedConfig): void {
    const life = minutesToExpiration * 60_000 - LEAD;
    const isOver = !(life > 0);
    const wait = this.#wasOverOnArrival ? PAUSE : 0;
    this.#dueAt = clock.now() + (isOver ? wait : life);
    this.#wasOverOnArrival = isOver;
  }
}
