import { stat } from "node:fs/promises";
import { join } from "node:path";
import { clock } from "../../src/base/dates/clock.ts";
import type { Server } from "../http/Server.ts";
import type { ExportJob } from "../records/Export.ts";
import type { Caller } from "../session/Caller.ts";
import { newId } from "../store/newId.ts";
import { type Cause, causedBy, presentCause } from "../watch/causes.ts";
import { type PackedFile, planFile } from "./planFile.ts";
import { writeFile } from "./writeFile.ts";

/** So long a file can be fetched, in milliseconds. */
const KEPT_FOR = 7 * 24 * 3600 * 1000;

/** A file that was fetched stays so long, in milliseconds: the line may break before the browser has all of it. */
const KEPT_WHEN_FETCHED = 10 * 60 * 1000;

/** In bytes, the files of one user together: the oldest give way to a new one, which can have 4 GB. */
const MOST_KEPT = 5 * 1024 ** 3;

/** Whoever waits for a file asks for it again within this time, in milliseconds. */
const ASKED_AGAIN = 10_000;

interface Order {
  job: ExportJob;
  caller: Caller;
  cause: Cause | undefined;
  /** When somebody has last asked whether the file is ready. */
  askedAt: number;
}

/** Writes the ordered files, those of each user one after the other: first those that somebody waits for. */
export class ExportQueue {
  /** By the ids of their jobs. The one that is being written is among them. */
  readonly #orders = new Map<string, Order>();
  /** What ends with the last of a user's orders, by the user's id. */
  readonly #last = new Map<string, Promise<void>>();

  constructor(readonly server: Server) {}

  /** Refuses at once what the caller can't have. */
  async order(kind: string, order: unknown, caller: Caller): Promise<ExportJob> {
    const { store } = this.server;
    const { userId, tenantId } = caller;
    const { name } = await this.#plan({ kind, order }, caller);
    return store.transaction(() => {
      this.#dropExpired();
      const expiry = clock.now() + KEPT_FOR;
      const job = store.exports.put({ exportId: newId(), tenantId, userId, kind, order, name, expiry });
      this.#add({ job, caller, cause: presentCause(), askedAt: 0 });
      return job;
    });
  }

  /** Somebody waits for this job. One that a restart of the server has interrupted is taken up. */
  askFor(job: ExportJob, caller: Caller): void {
    if (job.fileId) return;
    const askedAt = clock.now();
    const order = this.#orders.get(job.exportId);
    if (order) order.askedAt = askedAt;
    else this.#add({ job, caller, cause: presentCause(), askedAt });
  }

  /** The server has sent all of this job's file. */
  async noteFetched({ exportId }: ExportJob): Promise<void> {
    const { store } = this.server;
    await store.transaction(() => {
      this.#dropExpired();
      const job = store.exports.get(exportId);
      if (job) store.exports.change(job, { expiry: Math.min(job.expiry, clock.now() + KEPT_WHEN_FETCHED) });
    });
  }

  /** Finishes the files that are being written, and leaves the others for the next start. */
  async stop(): Promise<void> {
    this.#orders.clear();
    await Promise.all(this.#last.values());
  }

  #add(order: Order): void {
    const { exportId, userId } = order.job;
    this.server.store.afterCommit(() => {
      this.#orders.set(exportId, order);
      const before = this.#last.get(userId) ?? Promise.resolve();
      this.#last.set(userId, before.then(() => this.#writeNext(userId)).catch(console.error));
    });
  }

  async #writeNext(userId: string): Promise<void> {
    const orders = [...this.#orders.values()].filter(({ job }) => job.userId === userId);
    const next = orders.find(({ askedAt }) => askedAt > clock.now() - ASKED_AGAIN) ?? orders[0];
    if (next) await causedBy(next.cause, () => this.#write(next));
  }

  async #write({ job, caller }: Order): Promise<void> {
    const { store, files } = this.server;
    try {
      if (job.isBegun) throw new Error(`The server ended while it wrote "${job.name}".`);
      await store.transaction(() => store.exports.change(job, { isBegun: true }));
      // Read again now: the contents of all that wait could fill the memory.
      const file = await this.#plan(job, caller);
      const { fileId } = await files.add((path) => writeFile(file, path, job), file.type, job);
      const { size } = await stat(join(files.folder, fileId));
      await store.transaction(() => {
        store.exports.change(job, { fileId, size });
        this.#makeRoom(job.userId);
      });
    } catch (error) {
      const failure = `"${job.name}" couldn't be made.`;
      await store.transaction(() => store.exports.change(job, { failure }));
      throw error;
    } finally {
      this.#orders.delete(job.exportId);
    }
  }

  #plan({ kind, order }: Pick<ExportJob, "kind" | "order">, caller: Caller): Promise<PackedFile> {
    const { store, files } = this.server;
    return planFile(store, { kind, order, caller, folder: files.folder });
  }

  #dropExpired(): void {
    for (const job of this.server.store.exports.by("all", "", { before: clock.now() })) this.#drop(job);
  }

  #makeRoom(userId: string): void {
    let kept = 0;
    for (const job of this.server.store.exports.by("all", "", { descending: true })) {
      if (job.userId !== userId || !job.fileId) continue;
      kept += job.size ?? 0;
      if (kept > MOST_KEPT) this.#drop(job);
    }
  }

  #drop({ exportId, fileId }: ExportJob): void {
    const { store, files } = this.server;
    if (fileId) files.remove(fileId);
    store.exports.remove(exportId);
  }
}
