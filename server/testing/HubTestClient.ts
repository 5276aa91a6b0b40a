import { once } from "node:events";
import { onTestFinished } from "vitest";
import WebSocket from "ws";
import type { TestClient } from "./TestClient.ts";

// biome-ignore lint/suspicious/noExplicitAny: tests read messages of every shape.
type Told = any;

/** Speaks to a hub in a client's session, until the test has finished. */
export class HubTestClient {
  readonly #messages: Told[] = [];
  #lastCall = 0;

  private constructor(readonly socket: WebSocket) {
    socket.on("message", (data) => this.#messages.push(JSON.parse(String(data))));
  }

  /** Rejects when the handshake is refused. */
  static async connect(client: TestClient, path: string, origin = client.address): Promise<HubTestClient> {
    const socket = new WebSocket(`${client.address}/api/${path}`, { origin, headers: client.identity });
    const hub = new HubTestClient(socket);
    await once(socket, "open");
    onTestFinished(() => socket.terminate());
    return hub;
  }

  async call(method: string, ...args: unknown[]): Promise<{ result?: Told; error?: string }> {
    const id = ++this.#lastCall;
    this.socket.send(JSON.stringify({ id, method, args }));
    const answer = () => this.#messages.find((message) => message.id === id);
    while (!answer()) await once(this.socket, "message");
    return answer();
  }

  /** The events since it was last asked. Whatever the server has sent so far is among them. */
  async takeEvents(): Promise<{ name: string; data: Told }[]> {
    await this.call("Nothing");
    return this.#messages.splice(0).filter(({ type }) => type === "event");
  }
}
