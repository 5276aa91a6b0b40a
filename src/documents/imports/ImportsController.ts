import { computed, observable, reaction } from "mobx";
import { clock } from "../../base/dates/clock";
import { dateOrder } from "../../base/dates/dates";
import { Collection } from "../../base/records/Collection";
import { counted } from "../../base/text/counted";
import { html } from "../../base/text/html";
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

/**
 * What a job ends with that has made nothing yet: it would leave out lines that are there already, and unknown columns, or make
 * several documents of lines that are alike.
 */
interface Question {
  known: number;
  lines: number;
  unknown?: string[];
  /** Which of the known lines say something else than their documents. */
  differing?: string;
  /** Which new lines have what identifies a document in common with another line. */
  alike?: string;
}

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
  /** Sends the file of a job once more. */
  readonly #again = new WeakMap<ImportLog, (repeated?: "import") => Promise<void>>();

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
    // Whoever is asked may look into the file, and change it.
    const copy = new File([await file.arrayBuffer()], file.name, { type: file.type });
    await this.#send(chosen, copy, "ask");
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

  async #send(target: Import, file: File, repeated?: "ask" | "import"): Promise<void> {
    const rawData = new FormData();
    rawData.append("file", file);
    await this.attempt(async () => {
      const { url, params } = requestFor(target, "job/");
      const job = await Request.post<LogFields>({
        url,
        params: { ...params, repeated, isDayFirst: dateOrder.isDayFirst },
        rawData,
        once: true,
        timeout: UPLOAD_TIMEOUT,
        accepts: naming("timestamp"),
      });
      // After a lost answer, it may be listed already.
      const others = target.logs.filter(({ timestamp }) => timestamp !== job.timestamp);
      const log = new ImportLog(job);
      this.#again.set(log, (answer) => this.#send(target, file, answer));
      target.set({ logs: [...others, log] });
    }, "Uploading...");
  }

  async #askAbout(job: ImportLog, question: Question): Promise<void> {
    const { known, lines, unknown = [], differing = "", alike = "" } = question;
    const again = this.#again.get(job);
    if (!again) return; // begun in another window
    const columns = html`These columns have no field of their own:<br>${unknown}<br>Import the file without them?`;
    if (unknown.length && !(await UI.confirm("Unknown Columns", columns))) return;
    const each = html`${alike} Import each as a document of its own?`;
    if (!known && alike && !(await UI.confirm("Repeated Lines", each))) return;
    if (!known) return again();
    const isWhole = known === lines;
    const consequence = html`${differing} Their documents stay as they are, also where the file was changed.`;
    const { button } = await UI.messageBox({
      title: "Already Imported",
      message: isWhole
        ? `All of this file is there already (${counted(lines, "line")}). ${consequence} Import it a second time, as new documents?`
        : `${known} of the ${lines} lines in this file are there already. ${consequence} ${html`${alike}`} Import only the new lines?`,
      buttons: { cancel: "Cancel", no: "Import All", ...(!isWhole && { yes: "Import New Lines" }) },
      buttonCls: { yes: "primary" },
    });
    if (button === "yes") await again();
    if (button === "no") await again("import");
  }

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
        if (!result) continue;
        job.load({ ...result, sessionId: null });
        if (result.question) void this.#askAbout(job, result.question);
      }
    } finally {
      this.#watched.delete(job);
    }
  }

  /** Returns nothing when the time is up, here or at the server, or the window has closed. */
  async #waitForEnd(sessionId: string): Promise<(LogFields & { question?: Question }) | undefined> {
    // The request's own time-out would pass for a lost connection.
    const patience = new AbortController();
    const timer = clock.setTimeout(() => patience.abort(), STATUS_TIMEOUT);
    const signal = AbortSignal.any([patience.signal, this.ended]);
    try {
      const url = `import/job/${encodeURIComponent(sessionId)}`;
      return await Request.get<LogFields & { question?: Question }>({
        url,
        signal,
        timeout: 2 * STATUS_TIMEOUT,
      });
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
