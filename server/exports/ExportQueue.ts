import { clock } from "../../src/base/dates/clock.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import type { Server } from "../Server.ts";
import { newId } from "../store/newId.ts";
import type { ExportJob, PlannedFile } from "./Export.ts";
import { exportKinds } from "./exportKinds.ts";
import { writeFile } from "./writeFile.ts";

/** So long a file can be fetched, in milliseconds. */
const KEPT_FOR = 7 * 24 * 3600 * 1000;

/** Writes the ordered files one after the other. Its methods run within a transaction. */
export class ExportQueue {
  readonly #waiting = new Set<string>();
  #last = Promise.resolve();

  constructor(readonly server: Server) {}

  order(kind: string, order: unknown, access: FormAccess): ExportJob {
    const { store, files } = this.server;
    const { userId, tenantId } = access.caller;
    const file = exportKinds[kind].plan(order, access, files);
    this.#dropExpired();
    const expiry = clock.now() + KEPT_FOR;
    const job = store.exports.put({
      exportId: newId(),
      tenantId,
      userId,
      kind,
      order,
      name: file.name,
      expiry,
    });
    this.#enqueue(job, file);
    return job;
  }

  /** Takes up a job that a restart of the server has interrupted. */
  resume(job: ExportJob, access: FormAccess): void {
    if (job.fileId || this.#waiting.has(job.exportId)) return;
    this.#enqueue(job, exportKinds[job.kind].plan(job.order, access, this.server.files));
  }

  /** Finishes the file that is being written, and leaves the others for the next start. */
  stop(): Promise<void> {
    this.#waiting.clear();
    return this.#last;
  }

  #enqueue(job: ExportJob, file: PlannedFile): void {
    this.server.store.afterCommit(() => {
      this.#waiting.add(job.exportId);
      this.#last = this.#last.then(() => this.#write(job, file)).catch(console.error);
    });
  }

  async #write(job: ExportJob, file: PlannedFile): Promise<void> {
    if (!this.#waiting.has(job.exportId)) return;
    const { store, files } = this.server;
    try {
      const { fileId } = await files.add((path) => writeFile(file, path), file.type, job);
      await store.transaction(() => store.exports.change(job, { fileId }));
    } catch (error) {
      await store.transaction(() =>
        store.exports.change(job, { failure: `"${job.name}" couldn't be made.` }),
      );
      throw error;
    } finally {
      this.#waiting.delete(job.exportId);
    }
  }

  #dropExpired(): void {
    const { store, files } = this.server;
    for (const { exportId, fileId } of store.exports.by("all", "", { before: clock.now() })) {
      if (fileId) files.remove(fileId);
      store.exports.remove(exportId);
    }
  }
}
