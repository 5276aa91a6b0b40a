import { mayHaveArrived, type RequestOptions, sendForJson } from "../transfer/http";
import { isObject } from "../values/isObject";
import type { Entity } from "./Entity";
import type { ReadAnswer, ReadRequest, Storage } from "./Storage";

type Row = Record<string, unknown>;

export interface RestSettings<R extends Entity> {
  /** The path of the list. A record's id is appended to it. */
  url: string;
  /** False where the path stands for one record alone: the id is never appended. */
  idInPath?: boolean;
  /** Parameters of every read, besides those of the single request. */
  params?: Row;
  /** PUT where the device makes the ids, so that a new record is sent like a changed one. */
  createBy?: "POST" | "PUT";
  /** Reads by POST send their parameters as a JSON body. */
  readBy?: "GET" | "POST";
  /** Where the answer holds its list, and the number of all matches: "projection.data". */
  root?: string;
  total?: string;
  /** What the server calls the parts of a page. Without names, none are sent. */
  paging?: { start?: string; limit?: string; page?: string };
  /** Milliseconds. */
  timeout?: number;
  /** Changes the answered rows before records are built. One row may become several. */
  reshape?: (rows: Row[], answer: unknown) => Row[];
  /** Parameters of a deletion. */
  eraseParams?: (record: R) => Row;
  /** Changes what is sent for a record. */
  body?: (stored: Row, record: R) => unknown;
}

/** Keeps records on a server: GET lists them, POST creates, PUT changes and DELETE removes one. */
export class RestStorage<R extends Entity> implements Storage<R> {
  /** Address and parameters may change from one request to the next. */
  url: string;
  params: Row;

  constructor(readonly settings: RestSettings<R>) {
    this.url = settings.url;
    this.params = settings.params ?? {};
  }

  async read(request: ReadRequest = {}): Promise<ReadAnswer> {
    const params = { ...this.params, ...this.#pageParams(request), ...request.params };
    const byPost = this.settings.readBy === "POST";
    const answer = await this.#send({
      url: this.urlOf(request.id),
      method: byPost ? "POST" : "GET",
      ...(byPost ? { jsonData: params } : { params }),
      silentRefresh: request.silent,
      accepts: (body) => typeof body === "object",
    });
    return this.#readAnswer(answer);
  }

  create(record: R): Promise<void> {
    const byPut = this.settings.createBy === "PUT";
    const url = byPut ? this.urlOf(record.getId()) : this.url;
    return this.#write(record, { url, method: byPut ? "PUT" : "POST", once: record.key }, record.toStored());
  }

  update(record: R): Promise<void> {
    const { settings } = record.constructor as typeof Entity;
    const sendsAll = settings.update === "all";
    const stored = record.toStored(sendsAll ? undefined : [settings.id, ...record.changedFields]);
    const changedFrom = record.storedBefore();
    // A single value by itself says what was changed. A list and a whole record hold what others may have changed, and JSON
    // has no member for a value that was taken away.
    const isPlain = (name: string) => name in stored && !Array.isArray(stored[name]);
    const takenBack = record.takenBack();
    const saysAll = !sendsAll && !takenBack && Object.keys(changedFrom).every(isPlain);
    const url = this.urlOf(record.getId());
    return this.#write(
      record,
      { url, method: "PUT" },
      saysAll ? stored : { ...stored, changedFrom, takenBack },
    );
  }

  async erase(record: R): Promise<void> {
    const params = this.settings.eraseParams?.(record);
    const url = this.urlOf(record.getId());
    await this.#send({ url, method: "DELETE", params, mayBeEmpty: true, mayBeGone: true });
  }

  /** The address of one record, or of the list. */
  urlOf(id?: string): string {
    if (id === undefined || this.settings.idInPath === false) return this.url;
    return `${this.url.replace(/\/$/, "")}/${encodeURIComponent(id)}`;
  }

  #send(options: RequestOptions): Promise<unknown> {
    return sendForJson({ timeout: this.settings.timeout, ...options });
  }

  async #write(record: R, options: RequestOptions, stored: Row): Promise<void> {
    const sent = record.handOver(stored);
    const jsonData = this.settings.body?.(stored, record) ?? stored;
    const accepts = (body: unknown) => this.#isStored(record, body);
    const answer = await this.#send({ ...options, jsonData, accepts }).catch((error) => {
      if (!mayHaveArrived(error)) record.handBack(sent);
      throw error;
    });
    record.commit(sent);
    if (isObject(answer)) record.load(answer);
  }

  /** The answer is the stored record, with its id where it has one. */
  #isStored(record: R, answer: unknown): boolean {
    const { settings, fields } = record.constructor as typeof Entity;
    const hasId = settings.id in fields && this.settings.idInPath !== false;
    return isObject(answer) && (!hasId || (answer[settings.id] ?? "") !== "");
  }

  #pageParams({ start = 0, limit }: ReadRequest): Row {
    const { paging = {} } = this.settings;
    const page = limit ? Math.floor(start / limit) + 1 : 1;
    const named = [
      [paging.start, start],
      [paging.limit, limit],
      [paging.page, page],
    ];
    return Object.fromEntries(named.filter(([name, value]) => name && value !== undefined));
  }

  #readAnswer(answer: unknown): ReadAnswer {
    const { root = "", total = "total", reshape } = this.settings;
    const refused = isObject(answer) && String(answer.success) === "false";
    if (refused) throw new Error(`No list came from ${this.url}`);
    const rows = listOf(root && !Array.isArray(answer) ? memberOf(answer, root) : answer);
    const count = Number.parseInt(String(memberOf(answer, total)), 10);
    return {
      data: reshape ? reshape(rows, answer) : rows,
      total: Number.isNaN(count) ? rows.length : count,
    };
  }
}

function memberOf(answer: unknown, path: string): unknown {
  return path.split(".").reduce((value, name) => (isObject(value) ? value[name] : undefined), answer);
}

/** A single record may come by itself. */
function listOf(value: unknown): Row[] {
  if (Array.isArray(value)) return value;
  return isObject(value) ? [value] : [];
}
