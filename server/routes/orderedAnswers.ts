import type { FastifyInstance, FastifyReply } from "fastify";
import { wait } from "../../src/base/dates/clock.ts";

/** What a test wants to happen to requests. Without `status` and `drop` they are answered as always. */
export interface AnswerOrder {
  /** Any method when not given. */
  method?: string;
  /** Path below /api/ without the last slash; a "*" stands for any text. */
  path: string;
  /** How many requests it applies to; 1 when not given. */
  times?: number;
  /** Milliseconds before the request is looked at. */
  delay?: number;
  status?: number;
  statusText?: string;
  /** Sent as JSON, or as it stands when it is a text. */
  body?: unknown;
  /** Cuts the connection: before the request is looked at, or when it is done and only the answer is missing. */
  drop?: "request" | "answer";
}

declare module "fastify" {
  interface FastifyRequest {
    order?: AnswerOrder;
  }
}

/**
 * Lets a test decide how requests are answered: POST /api/test/answers takes one `AnswerOrder` or a list
 * of them, DELETE /api/test/answers forgets those that are left.
 */
export function orderedAnswers(app: FastifyInstance): void {
  const ownPath = "/api/test/answers";
  let orders: (AnswerOrder & { left: number })[] = [];

  app.decorateRequest("order");

  app.addHook("onRequest", async (request, reply) => {
    if (request.url === ownPath) return;
    const order = orders.find((each) => each.left > 0 && applies(each, request.method, request.url));
    if (!order) return;
    order.left -= 1;
    request.order = order;
    if (order.delay) await wait(order.delay);
    if (order.drop === "request") return cutOff(reply);
    if (order.status) return answer(reply, order);
  });

  app.addHook("onSend", async (request, reply) => {
    // A browser that has got nothing of an answer sends the request again by itself.
    if (request.order?.drop === "answer") cutOff(reply, "HTTP/1.1 200 OK\r\nContent-Length: 1\r\n\r\n");
  });

  app.post<{ Body: AnswerOrder | AnswerOrder[] }>(ownPath, async ({ body }) => {
    orders.push(...[body].flat().map((order) => ({ ...order, left: order.times ?? 1 })));
    return {};
  });
  app.delete(ownPath, async () => {
    orders = [];
    return {};
  });
}

function applies(order: AnswerOrder, method: string, url: string): boolean {
  if (order.method && order.method !== method) return false;
  const path = url
    .replace(/\?.*/, "")
    .replace(/^\/api\//, "")
    .replace(/\/$/, "");
  const pattern = order.path.replace(/[.+?^${}()|[\]\\]/g, "\\$&").replaceAll("*", ".*");
  return new RegExp(`^${pattern}$`).test(path);
}

function answer(reply: FastifyReply, { status = 200, statusText, body }: AnswerOrder): FastifyReply {
  if (statusText !== undefined) reply.raw.statusMessage = statusText;
  return reply.code(status).send(body);
}

function cutOff(reply: FastifyReply, begun = ""): void {
  reply.hijack();
  reply.raw.socket?.write(begun);
  reply.raw.destroy();
}
