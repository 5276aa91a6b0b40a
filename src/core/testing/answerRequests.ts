import { vi } from "vitest";

export interface SentRequest {
  path: string;
  method: string;
  headers: Headers;
  body: unknown;
}

type Reply = { status?: number; statusText?: string; body?: unknown };

/**
 * Stands in for the server: answers by path below the API's address, and keeps what was sent. "offline" drops it. The
 * anti-forgery token comes by itself.
 */
export function answerRequests(replies: Record<string, Reply | "offline">): SentRequest[] {
  const sent: SentRequest[] = [];
  vi.stubGlobal("fetch", async (address: string, { method = "GET", headers, body }: RequestInit) => {
    const path = new URL(address).pathname.replace(/^\/(api\/)?/, "");
    if (path === "account/xsrf" && !replies[path]) return answerOf({ body: "token" });
    const json = typeof body === "string" ? JSON.parse(body) : undefined;
    sent.push({ path, method, headers: new Headers(headers), body: json });
    const reply = replies[path] ?? { status: 404 };
    if (reply === "offline") throw new TypeError("Failed to fetch");
    return answerOf(reply);
  });
  return sent;
}

function answerOf({ status = 200, statusText, body }: Reply): Response {
  if (body === undefined) return new Response("", { status, statusText });
  const text = typeof body === "string" ? body : JSON.stringify(body);
  return new Response(text, { status, statusText, headers: { "content-type": "application/json" } });
}
