import ReconnectingWebSocket, { type Options } from "partysocket/ws";
import { HEARTBEAT_INTERVAL, type HubCall, type HubMessage } from "./hubProtocol";

export type HubState = "disconnected" | "connecting" | "connected" | "reconnecting";

const logLevels = ["Trace", "Debug", "Information", "Warning", "Error", "Critical", "None"] as const;
type LogLevel = (typeof logLevels)[number];

export interface HubSettings {
  url: string;
  /** From which level on the connection's fate is logged to the console; "None" by default. */
  logLevel?: LogLevel;
  /** Milliseconds before each attempt to get a lost connection back. After the last one, it is closed. */
  reconnectPolicy?: readonly number[];
  socketOptions?: Options;
}

export interface HubListeners {
  /** The server has sent an event. */
  onEvent(name: string, data: unknown): void;
  /** The connection is lost, is back, or is not tried any more. A stop calls nothing. */
  onChange(change: "reconnecting" | "reconnected" | "close"): void;
}

const usualPolicy = [0, 2000, 10_000, 30_000];
const CALL_TIMEOUT = 10_000;
const NOT_CONNECTED = "The hub is not connected.";

/** A web socket to a hub of the server, which answers calls and sends events. */
export class HubConnection {
  state: HubState = "disconnected";
  connectionId: string | undefined;
  #socket: ReconnectingWebSocket | undefined;
  #started = Promise.resolve();
  #endStart: (() => void) | undefined;
  /** The pauses before the attempts that are left. */
  #pauses: number[] = [];
  #silence: ReturnType<typeof setTimeout> | undefined;
  readonly #calls = new Map<number, (answer: { result?: unknown; error?: string }) => void>();
  readonly #streams = new Map<number, (item: unknown) => void>();
  #lastCall = 0;

  constructor(
    readonly settings: HubSettings,
    readonly listeners: HubListeners,
  ) {}

  /** Resolves when the first attempt has ended, even if it failed: `state` says which. */
  start(): Promise<void> {
    if (this.state !== "disconnected") return this.#started;
    this.state = "connecting";
    this.#pauses = [0];
    this.#started = new Promise((resolve) => {
      this.#endStart = resolve;
    });
    this.#socket = new ReconnectingWebSocket(() => this.#addressAfterPause(), undefined, {
      minReconnectionDelay: 0,
      connectionTimeout: CALL_TIMEOUT,
      ...this.settings.socketOptions,
    });
    this.#socket.onmessage = ({ data }) => this.#receive(JSON.parse(data));
    this.#socket.onclose = () => this.#lost();
    return this.#started;
  }

  stop(): void {
    const socket = this.#socket;
    if (!socket) return;
    this.#socket = undefined;
    socket.onclose = null;
    socket.close();
    this.state = "disconnected";
    this.#abandonCalls();
    this.#endStart?.();
  }

  /** Calls a method of the hub, and resolves with its result. */
  invoke<Result = void>(method: string, ...args: unknown[]): Promise<Result> {
    return this.#call({ id: ++this.#lastCall, method, args });
  }

  /** Calls a method whose result is a list, and yields its members as they arrive. */
  stream<Item>(method: string, ...args: unknown[]): ReadableStream<Item> {
    const id = ++this.#lastCall;
    return new ReadableStream({
      start: (items) => {
        this.#streams.set(id, (item) => items.enqueue(item as Item));
        this.#call({ id, method, args, streams: true }).then(
          () => this.#streams.delete(id) && items.close(),
          (error) => this.#streams.delete(id) && items.error(error),
        );
      },
      cancel: () => void this.#streams.delete(id),
    });
  }

  /** Calls a method without waiting for it. Nothing is kept for a later connection. */
  send(method: string, ...args: unknown[]): void {
    if (this.state !== "connected") throw new Error(NOT_CONNECTED);
    this.#write({ method, args });
  }

  #call<Result>(call: HubCall & { id: number }): Promise<Result> {
    const { id } = call;
    return new Promise((resolve, reject) => {
      if (this.state !== "connected") throw new Error(NOT_CONNECTED);
      const timer = setTimeout(
        () => this.#calls.get(id)?.({ error: "The hub doesn't answer." }),
        CALL_TIMEOUT,
      );
      this.#calls.set(id, ({ result, error }) => {
        this.#calls.delete(id);
        clearTimeout(timer);
        if (error === undefined) resolve(result as Result);
        else reject(new Error(error));
      });
      this.#write(call);
    });
  }

  #write(call: HubCall): void {
    this.#socket?.send(JSON.stringify(call));
  }

  // The socket calls this before each attempt. Its own delays can only grow by a factor.
  async #addressAfterPause(): Promise<string> {
    await new Promise((resolve) => setTimeout(resolve, this.#pauses.shift()));
    return this.settings.url.replace(/^http/, "ws");
  }

  #receive(message: HubMessage): void {
    // A line that is cut on the way, as when a phone changes its network, never closes by itself.
    clearTimeout(this.#silence);
    this.#silence = setTimeout(() => this.#socket?.reconnect(), 3 * HEARTBEAT_INTERVAL);
    if (message.type === "greeting") this.#connected(message.connectionId);
    else if (message.type === "item") this.#streams.get(message.id)?.(message.item);
    else if (message.type === "answer") this.#calls.get(message.id)?.(message);
    else if (message.type === "event") this.listeners.onEvent(message.name, message.data);
  }

  #connected(connectionId: string): void {
    const isBack = this.state === "reconnecting";
    this.state = "connected";
    this.connectionId = connectionId;
    this.#pauses = [...(this.settings.reconnectPolicy ?? usualPolicy)];
    this.#endStart?.();
    this.#log("Information", "is connected");
    if (isBack) this.listeners.onChange("reconnected");
  }

  #lost(): void {
    const before = this.state;
    this.#log(this.#pauses.length ? "Warning" : "Error", "can't be reached");
    this.#abandonCalls();
    if (!this.#pauses.length) {
      this.stop();
      if (before !== "connecting") this.listeners.onChange("close");
    } else if (before === "connected") {
      this.state = "reconnecting";
      this.listeners.onChange("reconnecting");
    }
  }

  #log(level: LogLevel, news: string): void {
    const { url, logLevel = "None" } = this.settings;
    if (logLevels.indexOf(level) >= logLevels.indexOf(logLevel)) console.warn(`${level}: ${url} ${news}.`);
  }

  #abandonCalls(): void {
    this.connectionId = undefined;
    clearTimeout(this.#silence);
    for (const answer of this.#calls.values()) answer({ error: "The connection to the hub has ended." });
  }
}
