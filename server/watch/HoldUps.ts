import { existsSync, readFileSync } from "node:fs";
import { clock } from "../../src/base/dates/clock.ts";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Cause } from "./causes.ts";

const MOST = 3;
const MINUTE = 60_000;
const PAUSE = 60 * MINUTE;

interface HoldUp extends Cause {
  timestamp: number;
}

/** The requests for which the server had to be ended. None of them is carried out again. */
export class HoldUps {
  readonly #all: HoldUp[];

  /** @param record has a line for each, which the thread of `Watch` has written */
  constructor(record: string) {
    const lines = existsSync(record) ? readFileSync(record, "utf8").split("\n") : [];
    this.#all = lines.flatMap((line) => (tryParseJson(line) as HoldUp | undefined) ?? []);
  }

  mustBeHarmless({ userId, key }: Cause): void {
    const own = this.#all.filter((each) => each.userId === userId);
    const end = own.length < MOST ? 0 : Number(own.at(-1)?.timestamp) + PAUSE;
    const minutes = Math.ceil((end - clock.now()) / MINUTE);
    if (minutes > 0)
      throw new Refusal(429, `Your requests have held up everybody several times. Go on in ${minutes} min.`);
    if (own.some((each) => each.key === key))
      throw new Refusal(
        403,
        "This has held up everybody, until the server had to start anew. It isn't tried again: make it smaller, or simpler.",
      );
  }
}
