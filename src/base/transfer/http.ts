import { nextTask } from "../../platform/inPortions";
import { clock } from "../dates/clock";
import { Delay } from "../dates/Delay";
import { raise } from "../events/raise";
import { recordSince, withChanges } from "../values/applyChange";
import { nanoId } from "../values/ids";
import { isObject } from "../values/isObject";
import { memoize } from "../values/memoize";
import { awaitedRequests } from "./awaitedRequests";
import { fetchFollowed } from "./fetchFollowed";
import { isOffline } from "./isOffline";
import { Turns } from "./Turns";

export interface RequestOptions {
  url: string;
  method?: "GET" | "POST" | "PUT" | "DELETE";
  /** Query parameters: a list repeats its parameter, null sends the name alone, undefined sends nothing. */
  params?: Record<string, unknown>;
  jsonData?: unknown;
  /** A body that is sent as it is. */
  rawData?: BodyInit;
  headers?: Record<string, string>;
  /** Milliseconds without a sign of the server, besides the time that the body takes; 30 seconds when not given. */
  timeout?: number;
  /** The answer is read as bytes. */
  binary?: boolean;
  /** A failure is told to the caller only. */
  silentRefresh?: boolean;
  /** The session cookie goes along unless this is false. */
  withCredentials?: boolean;
  /** A GET carries a time stamp that keeps old answers away, unless this is false. */
  disableCaching?: boolean;
  signal?: AbortSignal;
  /** Asked when its turn has come: true, and it fails unsent, without a reason. Once sent, it runs to its end. */
  isHeldBack?: () => boolean;
  /** Nothing is read from the answer, so that an empty one is a success too. */
  mayBeEmpty?: boolean;
  /** For a deletion: what is gone already, by a colleague or by an attempt whose answer was lost, counts as deleted. */
  mayBeGone?: boolean;
  /** Whether the answered JSON is what was asked for; anything else fails the request. */
  accepts?: (body: unknown, answer: Answer) => boolean;
  /**
   * For a creation, which the server may have carried out although it failed here: its next attempt goes under the same
   * key, by which the server recognizes it. True where the same address, parameters and content mean the same creation.
   * A text names what is created, and then only files have to be the same, too. An object has the key of something that
   * outlives the page.
   */
  once?: true | string | { key: string };
  /** Hears how much of a file has gone or come, from 0 to 1. */
  moved?: (share: number) => void;
  /** The caller handles the failure, or passes it on to `reportFailure`. */
  leftToCaller?: boolean;
  /** What it is about, where several are sent: whoever reads of its refusal has to know which one. */
  about?: string;
  priority?: RequestPriority;
}

export interface Answer {
  /** 0 when there was no answer at all. */
  status: number;
  /** The device had no connection: the request never left it. */
  isUnsent?: boolean;
  statusText: string;
  responseText: string;
  responseBytes?: Uint8Array<ArrayBuffer>;
  contentType: string;
  headers: Headers;
}

/** A request that failed. The user has been notified by the time a caller sees it, unless that is left to the caller. */
export class RequestError extends Error {
  override name = "RequestError";
  #isReported = false;

  constructor(
    readonly response: Answer,
    readonly options: RequestOptions,
  ) {
    super(response.status ? `${response.status} ${response.statusText}` : "No connection");
  }

  /** 0 when there was no answer at all. */
  get status(): number {
    return this.response.status;
  }

  /** Reports the failure once. Whoever has called the request off needs no notice of a lost connection. */
  report(): void {
    if (this.#isReported || this.options.signal?.aborted) return;
    this.#isReported = true;
    hooks.failed?.(this.response, this.options);
  }
}

/** Whether the server may have carried out a request that failed: it has neither refused it, nor did it stay on the device. */
export function mayHaveArrived(error: unknown): boolean {
  if (!(error instanceof RequestError)) return true;
  if (error.response.isUnsent) return false;
  return error.status < 400 || error.status === 408 || error.status >= 500;
}

/** Whether a request has failed for want of a line or a server: it can succeed when they are back. */
export function isUnanswered(error: unknown): boolean {
  return error instanceof RequestError && (error.status < 300 || [408, 502, 503, 504].includes(error.status));
}

/** What the application adds to every request, and who hears what has come of it. */
export interface RequestHooks {
  before?(options: RequestOptions, headers: Headers): void;
  /** What has come of a request that was sent, whoever it was for by then. */
  after?(headers: Headers, answer: Answer): void;
  /** In whose name a request goes out. Once that is somebody else, it isn't sent any more, and nobody gets its answer. */
  sender?(options: RequestOptions): string | undefined;
  succeeded?(options: RequestOptions): void;
  failed?(answer: Answer, options: RequestOptions): void;
}

const DEFAULT_TIMEOUT = 30_000;
/** In bytes a millisecond: a line that sends less counts as dead. */
const SLOWEST = 16;
/** In characters. */
const LONG_TEXT = 500_000;
const hooks: RequestHooks = {};
/**
 * Thousands of requests at once block the page while they start, and the browser fails them by itself. Each kind takes
 * turns of its own, so that a batch which hangs holds up no sign-in and no save.
 */
const turnsOf = memoize(() => new Turns(32), 1000);

export function hookRequests(next: RequestHooks): void {
  Object.assign(hooks, next);
}

/** Sends a request with the application's hooks; rejects with a `RequestError` unless the answer is a success. */
export function send(options: RequestOptions): Promise<Answer> {
  return awaitedRequests.run((signal) => sendUntil({ ...options, signal }), options.signal);
}

async function sendUntil(options: RequestOptions): Promise<Answer> {
  const sender = hooks.sender?.(options);
  const isSameSender = () => hooks.sender?.(options) === sender;
  const answer = await turnsOf(kindOf(options)).take(async () => {
    if (!isSameSender() || options.isHeldBack?.()) return undefined;
    const headers = new Headers(options.headers);
    hooks.before?.(options, headers);
    const answer = await sendPlain(options, headers);
    hooks.after?.(headers, answer);
    return answer;
  });
  if (!answer || !isSameSender()) return Promise.reject();
  if (answer.status === 404 && options.mayBeGone) return emptyAnswer(204);
  if (answer.status < 200 || answer.status >= 300) throw failure(answer, options);
  hooks.succeeded?.(options);
  return answer;
}

/** Like `send`, and returns the answered JSON. */
export function sendForJson(options: RequestOptions): Promise<unknown> {
  return sendAndRead(options, readJson);
}

/** Like `send`, and returns what `read` makes of the answer. The request has failed when `read` throws. */
export async function sendAndRead<T>(
  options: RequestOptions,
  read: (answer: Answer, options: RequestOptions) => T | Promise<T>,
): Promise<T> {
  const run = async (changes?: Partial<RequestOptions>) =>
    read(await send({ ...options, ...changes }), options);
  return options.once ? underOneKey(options, run) : run();
}

/** The JSON of an answer. A status of 200 alone is no success: networks answer with pages. */
export function readJson(answer: Answer, options: RequestOptions): unknown {
  if (!answer.responseText && options.mayBeEmpty) return undefined;
  const body = decodeJson(answer.responseText, true);
  if (body === undefined || options.accepts?.(body, answer) === false) throw failure(answer, options);
  return body;
}

/** Reports that an answer is no success, and returns the error to throw. */
export function failure(answer: Answer, options: RequestOptions): RequestError {
  const error = new RequestError(answer, options);
  if (!options.leftToCaller) error.report();
  return error;
}

interface Creation {
  key: string;
  /** The bodies that the server may have made it of. */
  sent: object[];
}

/** Those that failed, by what they were to create. */
const failedCreations = new Map<string, Creation[]>();

/** Equal creations that are under way together get a key each: they are to create as many. */
async function underOneKey<T>(
  options: RequestOptions,
  run: (changes: Partial<RequestOptions>) => Promise<T>,
): Promise<T> {
  const { method, headers, once, jsonData } = options;
  const under = (key: string) => ({ headers: { ...headers, "Idempotency-Key": key } });
  if (typeof once === "object") return run(under(once.key));
  const subject = subjectOf(options);
  const [{ key, sent } = { key: nanoId(), sent: [] }, ...others] = failedCreations.get(subject) ?? [];
  if (others.length) failedCreations.set(subject, others);
  else failedCreations.delete(subject);
  const isRecord = method === "POST" && isObject(jsonData);
  try {
    return await run({ ...under(key), jsonData: isRecord ? sentAgain(sent, jsonData) : jsonData });
  } catch (error) {
    const creation = { key, sent: isRecord && mayHaveArrived(error) ? [...sent, jsonData] : sent };
    failedCreations.set(subject, [...(failedCreations.get(subject) ?? []), creation]);
    throw error;
  }
}

/** What is the same when a creation is sent again. */
function subjectOf({ url, params, jsonData, rawData, once }: RequestOptions): string {
  // One with a name can be corrected, and go to another address: a private channel becomes a public one.
  const asked = once === true ? [url, params, jsonData] : once;
  const content = rawData instanceof FormData ? [...rawData.values()] : [];
  const files = content.map((part) =>
    part instanceof File ? [part.name, part.size, part.lastModified] : part,
  );
  return JSON.stringify([asked, files]);
}

/** Others may have changed what an earlier attempt has made: this one says what is different now. */
function sentAgain([first, ...later]: readonly object[], body: object): object {
  return first ? withChanges(recordSince(first, later, body), body) : body;
}

/** For `accepts`: the answer is a record that has a text in this member, such as the id of what was stored. */
export function naming(member: string): (body: unknown) => boolean {
  return (body) => typeof body === "object" && body !== null && isText(Reflect.get(body, member));
}

/** For `accepts`: the answer is a text with something in it, such as a new id. */
export function isText(body: unknown): body is string {
  return typeof body === "string" && body !== "";
}

/** Sends a request past all hooks. It never rejects: a lost connection gives the status 0. */
export async function sendPlain(
  options: RequestOptions,
  headers = new Headers(options.headers),
): Promise<Answer> {
  const method = options.method ?? "GET";
  if (options.jsonData !== undefined && !headers.has("content-type"))
    headers.set("content-type", "application/json");
  const isUnsent = isOffline();
  const body = options.jsonData === undefined ? options.rawData : JSON.stringify(options.jsonData);
  const stop = new AbortController();
  const silence = new Delay();
  const listen = (extra = 0) =>
    silence.start(() => stop.abort(), (options.timeout ?? DEFAULT_TIMEOUT) + extra);
  listen(sizeOf(body) / SLOWEST);
  try {
    const address = addressOf(options, method);
    const request: RequestInit = {
      method,
      headers,
      credentials: options.withCredentials === false ? "omit" : "include",
      priority: options.priority,
      signal: options.signal ? AbortSignal.any([options.signal, stop.signal]) : stop.signal,
    };
    const response =
      options.moved && body instanceof Blob && globalThis.XMLHttpRequest
        ? await fetchFollowed(address, { ...request, headers, body }, options.moved)
        : await fetch(address, { ...request, body });
    return await readAnswer(response, options, listen);
  } catch {
    return { ...emptyAnswer(), isUnsent };
  } finally {
    silence.cancel();
  }
}

/** An answer without content; with status 0, none at all. */
export function emptyAnswer(status = 0, statusText = ""): Answer {
  return { status, statusText, responseText: "", contentType: "", headers: new Headers() };
}

/**
 * Reads a JSON text, tolerating one known slip of the server: an empty list written right before a list's content.
 * An unreadable text is reported, unless `quiet`, and gives undefined.
 */
export function decodeJson(text: string, quiet = false): unknown {
  for (const attempt of [text, text.replace(/\[\](?=[^,}\]])/, "[")]) {
    try {
      return JSON.parse(attempt);
    } catch {
      // the next attempt, or the report below
    }
  }
  if (!quiet) raise({ msg: `You're trying to decode an invalid JSON String: ${text}` });
  return undefined;
}

export function encodeParams(params: Record<string, unknown>): string {
  const encoded = new URLSearchParams();
  for (const [name, value] of Object.entries(params)) {
    if (value === undefined) continue;
    for (const item of Array.isArray(value) ? value : [value]) encoded.append(name, String(item ?? ""));
  }
  return encoded.toString();
}

/** The method and the path, without the names in it that hold a digit: those are ids. */
function kindOf({ method = "GET", url }: RequestOptions): string {
  const names = url.split("?")[0].split("/");
  return [method, ...names.filter((name) => !/\d/.test(name))].join("/");
}

function addressOf(options: RequestOptions, method: string): string {
  const fresh = method === "GET" && options.disableCaching !== false ? { _dc: clock.now() } : {};
  const query = encodeParams({ ...fresh, ...options.params });
  if (!query) return options.url;
  return options.url + (options.url.includes("?") ? "&" : "?") + query;
}

/** In bytes, or nearly so. */
function sizeOf(body: RequestOptions["rawData"]): number {
  if (typeof body === "string") return body.length;
  if (body instanceof Blob) return body.size;
  return body instanceof FormData ? [...body.values()].reduce((sum, part) => sum + sizeOf(part), 0) : 0;
}

async function readAnswer(response: Response, options: RequestOptions, heard: () => void): Promise<Answer> {
  const answer = {
    status: response.status,
    statusText: response.statusText,
    contentType: response.headers.get("content-type") ?? "",
    headers: response.headers,
  };
  const length = Number(answer.headers.get("content-length"));
  const bytes = await readBytes(response, (read) => {
    heard();
    if (length >= read) options.moved?.(read / length);
  });
  if (!options.binary) return { ...answer, responseText: await readText(bytes) };
  return { ...answer, responseText: "", responseBytes: bytes };
}

/** A long answer has as long as it needs, while some of it comes. */
async function readBytes(
  { body }: Response,
  heard: (read: number) => void,
): Promise<Uint8Array<ArrayBuffer>> {
  const parts: Uint8Array[] = [];
  let length = 0;
  const reader = body?.getReader();
  for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
    parts.push(part.value);
    length += part.value.length;
    heard(length);
  }
  const bytes = new Uint8Array(length);
  let end = 0;
  for (const part of parts) {
    bytes.set(part, end);
    end += part.length;
  }
  return bytes;
}

/** Decodes a text at once. `response.text()` takes several times as long, which a slow device feels with long lists. */
async function readText(bytes: Uint8Array): Promise<string> {
  const text = new TextDecoder().decode(bytes);
  if (text.length > LONG_TEXT) await nextTask(); // its JSON is long work, too
  return text;
}
