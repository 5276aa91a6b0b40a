import { Emitter } from "../../base/events/Emitter";
import type { HubConnection, HubSettings, HubState } from "../../platform/hub/HubConnection";

/** Owns one connection to a hub. Its code loads, and it starts, with the first call. */
export class HubClient<Events extends { [Name in keyof Events]: unknown[] }> {
  /** What the server sends. */
  readonly events = new Emitter<Events>();
  /** What becomes of the connection. */
  readonly lifecycle = new Emitter<Record<"reconnecting" | "reconnected" | "close", []>>();
  readonly #beforeStop: (() => Promise<void>)[] = [];
  #making: Promise<HubConnection> | undefined;
  #connection: HubConnection | undefined;
  #stops = 0;

  /** A changed address counts from the next start. */
  constructor(readonly settings: HubSettings) {}

  /** Nothing while no connection has been made. */
  getState(): HubState | undefined {
    return this.#connection?.state;
  }

  getConnectionId(): string | undefined {
    return this.#connection?.connectionId;
  }

  /** A start that fails is not reported here: the call that follows it fails. */
  async start(): Promise<HubConnection> {
    const stops = this.#stops;
    const connection = await this.#getConnection();
    if (stops === this.#stops) await connection.start();
    return connection;
  }

  /** Fails, and leaves the connection as it is, when one of the steps before it fails. */
  async stop(): Promise<void> {
    this.#stops += 1;
    const connection = this.#connection;
    if (!connection || connection.state === "disconnected") return;
    try {
      await Promise.all(this.#beforeStop.map((step) => step()));
    } catch (error) {
      const { message } = error as Error;
      throw new Error(`"onBeforeStopCallbacks" execution stack has failed with message: ${message}`);
    }
    connection.stop();
  }

  onbeforestop(step: () => Promise<void>): void {
    this.#beforeStop.push(step);
  }

  async invoke<Result = void>(method: string, ...args: unknown[]): Promise<Result> {
    return (await this.start()).invoke<Result>(method, ...args);
  }

  async send(method: string, ...args: unknown[]): Promise<void> {
    (await this.start()).send(method, ...args);
  }

  async stream<Item>(method: string, ...args: unknown[]): Promise<ReadableStream<Item>> {
    return (await this.start()).stream<Item>(method, ...args);
  }

  #getConnection(): Promise<HubConnection> {
    this.#making ??= this.#createConnection().catch((error) => {
      this.#making = undefined; // the next need tries again
      throw error;
    });
    return this.#making;
  }

  async #createConnection(): Promise<HubConnection> {
    const { HubConnection } = await import("../../platform/hub/HubConnection");
    this.#connection = new HubConnection(this.settings, {
      onEvent: (name, data) => this.events.fire(name as keyof Events, ...([data] as never)),
      onChange: (change) => this.lifecycle.fire(change),
    });
    return this.#connection;
  }
}
