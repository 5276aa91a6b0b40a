import type { WebSocket } from "@fastify/websocket";
import type { FastifyRequest } from "fastify";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import { HEARTBEAT_INTERVAL, type HubMessage } from "../../src/platform/hub/hubProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { MEGABYTE } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import type { Caller } from "../session/Caller.ts";
import { presentCaller } from "../session/requireSession.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { carryOut } from "../watch/carryOut.ts";

/** In bytes. */
const MOST_WAITING = 10 * MEGABYTE;

/** A method that clients call. Its arguments are unchecked. */
type Method<Events> = (connection: Connection<Events>, caller: Caller, ...args: unknown[]) => unknown;

interface HubRules<Events> {
  methods: Record<string, Method<Events>>;
  closed(connection: Connection<Events>): void;
  /** Asked with every heartbeat, beyond the session. */
  mayStay?(connection: Connection<Events>): boolean;
}

/** One browser's web socket. It belongs to the session and the company that opened it. */
export class Connection<Events> {
  readonly id = newId();

  constructor(
    readonly store: Store,
    readonly socket: WebSocket,
    readonly request: FastifyRequest,
  ) {}

  /** Who is connected, with the rights of this moment. Nobody after a sign-out or a switch of company. */
  get caller(): Caller | undefined {
    const caller = presentCaller(this.request, this.store);
    return caller?.tenantId === this.request.caller.tenantId ? caller : undefined;
  }

  tell<Name extends keyof Events & string>(
    name: Name,
    data: Events[Name] extends [infer Data] ? Data : never,
  ): void {
    this.send({ type: "event", name, data });
  }

  /** A line on which nothing moves is cut: what waits for it fills the memory. The page connects anew. */
  send(message: HubMessage): void {
    const { socket } = this;
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
    if (socket.bufferedAmount > MOST_WAITING) socket.terminate();
  }
}

/** Serves a hub at a path: signed-in pages of this server connect, call its methods and receive its events. */
export function serveHub<Events>(app: Api, store: Store, path: string, rules: HubRules<Events>): void {
  app.get(path, { websocket: true, onRequest: mustBeOwnPage }, (socket, request) => {
    const connection = new Connection<Events>(store, socket, request);
    const pulse = keepAlive(connection, rules);
    let answers = Promise.resolve();
    let open = 0;
    socket.on("message", (data) => {
      // Users choose how many calls they send: more are read when these have their answers.
      socket.pause();
      open += 1;
      answers = answers.then(async () => {
        await answer(connection, String(data), rules.methods);
        open -= 1;
        if (!open) socket.resume();
      });
    });
    socket.on("close", () => {
      clearInterval(pulse);
      rules.closed(connection);
    });
    connection.send({ type: "greeting", connectionId: connection.id });
  });
}

/** Browsers send the session's cookie with a web socket of any page, and only this header says whose page it is. */
async function mustBeOwnPage({ headers: { origin }, host }: FastifyRequest): Promise<void> {
  const isOwn = origin === undefined || (URL.canParse(origin) && new URL(origin).host === host);
  if (!isOwn) throw new Refusal(403);
}

/** Ends a connection whose session or right is over, or whose browser no longer answers. */
function keepAlive<Events>(
  connection: Connection<Events>,
  { mayStay = () => true }: HubRules<Events>,
): NodeJS.Timeout {
  const { socket } = connection;
  let hasAnswered = true;
  socket.on("pong", () => {
    hasAnswered = true;
  });
  const beat = () => {
    if (!hasAnswered || !connection.caller || !mayStay(connection)) return socket.terminate();
    hasAnswered = false;
    socket.ping();
    connection.send({ type: "heartbeat" });
  };
  return setInterval(beat, HEARTBEAT_INTERVAL).unref();
}

async function answer<Events>(
  connection: Connection<Events>,
  text: string,
  methods: HubRules<Events>["methods"],
) {
  const { id, method, args, streams } = readCall(text);
  const reply = (outcome: { result?: unknown; error?: string }) =>
    typeof id === "number" && connection.send({ type: "answer", id, ...outcome });
  try {
    if (typeof method !== "string" || !Object.hasOwn(methods, method) || !Array.isArray(args))
      throw new Refusal(400, "There is no such method.");
    const call = () => {
      const { caller, socket } = connection;
      if (!caller || socket.readyState !== socket.OPEN) throw new Refusal(401, "The session has ended.");
      return methods[method](connection, caller, ...args.slice(0, 3));
    };
    const { request, store } = connection;
    const result = await carryOut(request, `${method} ${JSON.stringify(args)}`, () =>
      store.transaction(call),
    );
    if (streams && typeof id === "number") {
      for (const item of [result ?? []].flat()) connection.send({ type: "item", id, item });
      reply({});
    } else reply({ result });
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(`The hub method ${method} failed:`, error);
    reply({ error: error instanceof Refusal ? error.message : "The call has failed." });
  }
  // The client connects anew, as whoever is signed in now.
  if (connection.socket.readyState === connection.socket.OPEN && !connection.caller)
    connection.socket.close();
}

function readCall(text: string): Record<string, unknown> {
  return Object(tryParseJson(text));
}
