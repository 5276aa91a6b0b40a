/*
 * Starts a server for tests and speaks to its API over HTTP, with cookies and a token kept per
 * client. The address that startTestServer returns goes into a TestClient; signing in fills its
 * cookies and fetches the token, and identity adds both to later requests. The request methods all
 * pass through send, which also takes up new cookies, whereas open fetches an address without the
 * session.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { TIME_ZONE_COOKIE } from "../../src/base/dates/timeZone.ts";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import type { AnswerOrder } from "../routes/orderedAnswers.ts";
import { type RunningServer, startServer } from "../startServer.ts";

export const DEMO_PASSWORD = "correct horse";

/** A server of its own for one test file, with an empty data folder. */
export async function startTestServer(folder?: string) {
  const dataFolder = folder ?? (await mkdtemp(join(tmpdir(), "vexo-")));
  // Port 0 lets the system pick a free one, so several servers can run side by side, and the
  // address is known only once this has started.
  const server: RunningServer = await startServer({
    port: 0,
    dataFolder,
    testMode: true,
    fewExamples: true,
    demoPassword: DEMO_PASSWORD,
    log: () => {},
  });
  return {
    dataFolder,
    address: server.address,
    stop: server.stop,
    // The server stops before its folder goes, even a folder that was passed in. To start again on
    // the same data, call stop alone and give dataFolder to the next start.
    async end() {
      await server.stop();
      await rm(dataFolder, { recursive: true });
    },
  };
}

/** Speaks to the server as a browser would: keeps the cookies, sends the anti-forgery token. */
export class TestClient {
  readonly #cookies = new Map<string, string>();
  #token = "";

  constructor(public address: string) {}

  static async signedIn(address: string, userName = "admin@vexo.example"): Promise<TestClient> {
    const client = new TestClient(address);
    await client.signIn(userName);
    return client;
  }

  /**
   * A refused sign-in is answered, not thrown, and leaves the token as it was.
   */
  async signIn(userName: string, password = DEMO_PASSWORD): Promise<Answer> {
    const answer = await this.post("account/login/", { userName, password });
    if (answer.status === 200) await this.takeToken();
    return answer;
  }

  async takeToken(): Promise<void> {
    this.#token = (await this.get("account/xsrf")).text;
  }

  /** As browsers do in that time zone. */
  travelTo(timeZone: string): void {
    this.#cookies.set(TIME_ZONE_COOKIE, `${TIME_ZONE_COOKIE}=${encodeURIComponent(timeZone)}`);
  }

  /** What every request carries. */
  get identity(): Record<string, string> {
    return { cookie: [...this.#cookies.values()].join("; "), "x-xsrf-token": this.#token };
  }

  order(order: AnswerOrder | AnswerOrder[]): Promise<Answer> {
    return this.post("test/answers", order);
  }

  get(path: string): Promise<Answer> {
    return this.send("GET", path);
  }

  post(path: string, body?: unknown): Promise<Answer> {
    return this.send("POST", path, body);
  }

  put(path: string, body?: unknown): Promise<Answer> {
    return this.send("PUT", path, body);
  }

  delete(path: string): Promise<Answer> {
    return this.send("DELETE", path);
  }

  /** Fetches what lies at an address that the server has given, as anybody who has it can. */
  open(address: string, headers = {}): Promise<Response> {
    return fetch(new URL(address, this.address), { headers });
  }

  async send(method: string, path: string, body?: unknown, headers = {}): Promise<Answer> {
    // Headers passed in come last and win, which lets attach replace the JSON content type by its
    // multipart one.
    const response = await fetch(`${this.address}/api/${path}`, {
      method,
      headers: {
        "content-type": "application/json",
        ...this.identity,
        ...headers,
      },
      body: body === undefined || isRaw(body) ? body : JSON.stringify(body),
    });
    // Of "a=1; Path=/" only "a=1" is kept, under the name "a", so a later cookie of that name
    // replaces it.
    for (const cookie of response.headers.getSetCookie())
      this.#cookies.set(cookie.split("=")[0], cookie.split(";")[0]);
    const text = await response.text();
    return { status: response.status, text, headers: response.headers, json: tryParseJson(text) };
  }
}

export interface Answer {
  status: number;
  text: string;
  headers: Headers;
  // biome-ignore lint/suspicious/noExplicitAny: tests read answers of every shape.
  json: any;
}

/**
 * These bodies go out as they are. Anything else but undefined becomes JSON, so a plain string
 * arrives in quotes.
 */
function isRaw(body: unknown): body is Uint8Array<ArrayBuffer> | FormData {
  return body instanceof Uint8Array || body instanceof FormData;
}
