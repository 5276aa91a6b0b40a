import { computed, observable, reaction } from "mobx";
import { clock } from "../../base/dates/clock";
import { Collection } from "../../base/records/Collection";
import { naming, RequestError } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { untilAnswered } from "../../core/requests/untilAnswered";
import { apiStorage } from "../../data/apiStorage";
import { Import } from "../../data/imports/Import";
import { ImportLog } from "../../data/imports/ImportLog";
import { saveFile } from "../../ui/saveFile";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";

type LogFields = Record<string, unknown>;

const acceptedTypes = [
  "text/csv",
  "application/vnd.ms-excel",
  "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
];
const UPLOAD_TIMEOUT = 60_000;
/** So long the server may hold a request for a job's end before it is asked anew. */
const STATUS_TIMEOUT = 90_000;
const GATEWAY_TIMEOUT = 504;

/** Feeds spreadsheets into the company's imports, and follows their jobs to the end. */
export class ImportsController extends ViewController {
  readonly imports = new Collection(Import, {
    storage: apiStorage("import/info/"),
    sort: [{ by: "name" }],
    until: this.ended,
  });
  @observable accessor importId: string | undefined;
  readonly #watched = new Set<ImportLog>();

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    const watchAll = (running: readonly ImportLog[]) =>
      running.map((job) => untilAnswered(() => this.#watch(job), this.ended));
    reaction(() => this.running, watchAll, { signal: this.ended });
    void this.#load();
  }

  get chosen(): Import | undefined {
    return this.imports.find(this.importId);
  }

  /** The jobs of the chosen import, the newest first. */
  @computed get jobs(): readonly ImportLog[] {
    const startOf = ({ timestamp = "" }: ImportLog) => Date.parse(timestamp);
    return [...(this.chosen?.logs ?? [])].sort((a, b) => startOf(b) - startOf(a));
  }

  @computed get running(): readonly ImportLog[] {
    return this.jobs.filter(({ sessionId }) => sessionId);
  }

  upload = async ([file]: readonly File[]): Promise<void> => {
    const { chosen } = this;
    if (!file || !chosen) return;
    if (!acceptedTypes.includes(file.type)) return UI.ghostMsg("Invalid upload.");
    const rawData = new FormData();
    rawData.append("file", file);
    await this.attempt(async () => {
      const { url, params } = requestFor(chosen, "job/");
      const job = await Request.post<LogFields>({
        url,
        params,
        rawData,
        once: true,
        timeout: UPLOAD_TIMEOUT,
        accepts: naming("timestamp"),
      });
      // After a lost answer, it may be listed already.
      const others = chosen.logs.filter(({ timestamp }) => timestamp !== job.timestamp);
      chosen.set({ logs: [...others, new ImportLog(job)] });
    }, "Uploading...");
  };

  cancel = async (job: ImportLog): Promise<void> => {
    const { chosen } = this;
    const question = "Import process might still be running, are you sure you want to cancel it?";
    if (!chosen || !(await UI.confirm("Cancel Import", question)) || !job.sessionId) return;
    const { url } = requestFor(chosen, `job/${encodeURIComponent(job.sessionId)}/cancel`);
    const answer = await Request.post<LogFields>(url);
    if (job.sessionId) job.load(answer); // otherwise its end has overtaken this answer
  };

  downloadStarter = async (): Promise<void> => {
    const { chosen } = this;
    if (!chosen) return;
    await this.attempt(async () => {
      const request = { ...requestFor(chosen, "excelstarter/"), accepts: naming("url") };
      saveFile((await Request.get<{ url: string }>(request)).url);
    });
  };

  async #load(): Promise<void> {
    await this.attempt(() => this.imports.load());
    if (this.ended.aborted) return;
    this.importId = this.imports.shown[0]?.importId;
    if (this.importId) return;
    UI.ghostMsg("No imports available.");
    this.end();
  }

  async #watch(job: ImportLog): Promise<void> {
    if (this.#watched.has(job)) return;
    this.#watched.add(job);
    try {
      while (job.sessionId && !this.ended.aborted) {
        const result = await this.#waitForEnd(job.sessionId);
        if (result) job.load({ ...result, sessionId: null });
      }
    } finally {
      this.#watched.delete(job);
    }
  }

  /** Returns nothing when the time is up, here or at the server, or the window has closed. */
  async #waitForEnd(sessionId: string): Promise<LogFields | undefined> {
    // The request's own time-out would pass for a lost connection.
    const patience = new AbortController();
    const timer = clock.setTimeout(() => patience.abort(), STATUS_TIMEOUT);
    const signal = AbortSignal.any([patience.signal, this.ended]);
    try {
      const url = `import/job/${encodeURIComponent(sessionId)}`;
      return await Request.get<LogFields>({ url, signal, timeout: 2 * STATUS_TIMEOUT });
    } catch (error) {
      const isLate = error instanceof RequestError && error.status === GATEWAY_TIMEOUT;
      if (!isLate && !signal.aborted) throw error;
    } finally {
      clock.clearTimeout(timer);
    }
  }
}

function requestFor({ importId = "", tenantId }: Import, path: string) {
  return { url: `import/${encodeURIComponent(importId)}/${path}`, params: { tenantId } };
}
