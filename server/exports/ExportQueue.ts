import { clock } from "../../src/base/dates/clock.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import { newId } from "../store/newId.ts";
import type { ExportJob } from "./Export.ts";
import { type PackedFile, planFile } from "./planFile.ts";
import { writeFile } from "./writeFile.ts";

/** So long a file can be fetched, in milliseconds. */
const KEPT_FOR = 7 * 24 * 3600 * 1000;

/** Writes the ordered files, those of each user one after the other. */
export class ExportQueue {
  readonly #waiting = new Set<string>();
  /** What ends with a user's latest order, by the user's id. */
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
      this.resume(job, caller);
      return job;
    });
  }

  /** Takes up a job that isn't under way, such as one that a restart of the server has interrupted. */
  resume(job: ExportJob, caller: Caller): void {
    if (job.fileId || this.#waiting.has(job.exportId)) return;
    this.server.store.afterCommit(() => {
      this.#waiting.add(job.exportId);
      const before = this.#last.get(job.userId) ?? Promise.resolve();
      this.#last.set(job.userId, before.then(() => this.#write(job, caller)).catch(console.error));
    });
  }

  /** Finishes the files that are being written, and leaves the others for the next start. */
  async stop(): Promise<void> {
    this.#waiting.clear();
    await Promise.all(this.#last.values());
  }

  async #write(job: ExportJob, caller: Caller): Promise<void> {
    if (!this.#waiting.has(job.exportId)) return;
    const { store, files } = this.server;
    try {
      if (job.isBegun) throw new Error(`The server ended while it wrote "${job.name}".`);
      await store.transaction(() => store.exports.change(job, { isBegun: true }));
      // Read again now: the contents of all that wait could fill the memory.
      const file = await this.#plan(job, caller);
      const { fileId } = await files.add((path) => writeFile(file, path), file.type, job);
      await store.transaction(() => store.exports.change(job, { fileId }));
    } catch (error) {
      const failure = `"${job.name}" couldn't be made.`;
      await store.transaction(() => store.exports.change(job, { failure }));
      throw error;
    } finally {
      this.#waiting.delete(job.exportId);
    }
  }

  #plan({ kind, order }: Pick<ExportJob, "kind" | "order">, caller: Caller): Promise<PackedFile> {
    const { store, files } = this.server;
    return planFile(store, { kind, order, caller, folder: files.folder });
  }

  #dropExpired(): void {
    const { store, files } = this.server;
    for (const { exportId, fileId } of store.exports.by("all", "", { before: clock.now() })) {
      if (fileId) files.remove(fileId);
      store.exports.remove(exportId);
    }
  }
}
