import { setImmediate } from "node:timers/promises";
import { parse } from "csv-parse/sync";
import { readSheet } from "read-excel-file/node";
import { clock } from "../../src/base/dates/clock.ts";
import { counted } from "../../src/base/text/counted.ts";
import { contentFrom } from "../forms/contentFrom.ts";
import type { DataEntry } from "../forms/Form.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { FormWriter } from "../forms/FormWriter.ts";
import { Refusal } from "../http/Refusal.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Template } from "../templates/Template.ts";
import type { Import, ImportJob } from "./Import.ts";
import { LineReader } from "./LineReader.ts";

/** So many lines share a transaction; other requests and a cancel get their turn in between. */
const LINES_AT_ONCE = 25;
const MOST_NOTES = 20;

interface Source {
  access: FormAccess;
  template: Template;
  divs: string[];
  bytes: Buffer;
  map: Import["map"];
}

/** Makes a document of each line of an uploaded file, in the background. A line that is wrong is left out and named. */
export class ImportRunner {
  /** What resolves when a job has ended, by its id. */
  readonly running = new Map<string, Promise<void>>();
  #isStopping = false;

  constructor(readonly store: Store) {}

  start(
    { importId, tenantId, divs, map }: Import,
    source: Omit<Source, "divs" | "map">,
    creationKey?: string,
  ): ImportJob {
    const { store } = this;
    const job = store.importJobs.put({
      sessionId: newId(),
      importId,
      tenantId,
      user: source.access.caller.user.name,
      timestamp: new Date(clock.now()).toISOString(),
      created: 0,
      notes: [],
      creationKey,
    });
    const { sessionId } = job;
    store.afterCommit(() => {
      const ended = this.#run(sessionId, { ...source, divs, map }).catch(console.error);
      this.running.set(
        sessionId,
        ended.finally(() => this.running.delete(sessionId)),
      );
    });
    return job;
  }

  async stop(): Promise<void> {
    this.#isStopping = true;
    await Promise.all(this.running.values());
  }

  /** A job as the log shows it. */
  logOf({ sessionId, user, timestamp, created, notes, isCancelled, isFinished }: ImportJob) {
    if (!isFinished && this.running.has(sessionId)) return { sessionId, user, timestamp, isCancelled };
    const ending = isFinished ? [] : [isCancelled ? "Cancelled." : "Interrupted before the end of the file."];
    const more = notes.length > MOST_NOTES ? ["More lines were left out."] : [];
    const lines = [
      ...ending,
      `${counted(created, "document")} created.`,
      ...notes.slice(0, MOST_NOTES),
      ...more,
    ];
    return { user, timestamp, isCancelled, msg: lines.join("\n") };
  }

  async #run(sessionId: string, source: Source): Promise<void> {
    try {
      const [header = [], ...lines] = await readLines(source.bytes);
      const reader = new LineReader(source.access, source.template, header, source.map);
      const unknown = reader.unknownHeads.slice(0, MOST_NOTES).join(", ");
      if (unknown)
        await this.#change(sessionId, () => ({ notes: [`Unknown columns were left out: ${unknown}`] }));
      for (let first = 0; first < lines.length; first += LINES_AT_ONCE) {
        const part = lines.slice(first, first + LINES_AT_ONCE);
        const { isCancelled } = await this.#change(sessionId, (job) =>
          job.isCancelled ? {} : createAll(job, part, first + 2, reader, source.divs),
        );
        if (isCancelled || this.#isStopping) return;
        await setImmediate();
      }
      await this.#change(sessionId, () => ({ isFinished: true }));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      await this.#change(sessionId, () => ({ isFinished: true, notes: [error.message] }));
    }
  }

  #change(sessionId: string, work: (job: ImportJob) => Partial<ImportJob>): Promise<ImportJob> {
    const { importJobs } = this.store;
    return this.store.transaction(() => {
      const job = importJobs.get(sessionId);
      if (!job) throw new Error("The import job is gone.");
      return importJobs.change(job, work(job));
    });
  }
}

/**
 * The cells of a workbook's first sheet or of a CSV file, line by line. The content shows which it is: browsers on
 * Windows call both "Excel".
 */
async function readLines(bytes: Buffer): Promise<unknown[][]> {
  const start = bytes.toString("hex", 0, 4);
  if (start === "d0cf11e0")
    throw new Refusal(400, "This is a workbook in the old format. Save it as .xlsx or .csv.");
  try {
    return start === "504b0304" ? await readSheet(bytes) : readCsv(decode(bytes));
  } catch (error) {
    throw new Refusal(400, `The file can't be read: ${error instanceof Error ? error.message : error}`);
  }
}

function readCsv(text: string): string[][] {
  const [head] = text.split("\n", 1);
  const [delimiter] = [",", ";", "\t"].sort((a, b) => head.split(b).length - head.split(a).length);
  return parse(text, { delimiter, relax_column_count: true, relax_quotes: true, trim: true });
}

/** Spreadsheet programs write UTF-8 only when they are asked to. */
function decode(bytes: Buffer): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder(bytes[0] === 0xff ? "utf-16le" : "windows-1252").decode(bytes);
  }
}

function createAll(
  job: ImportJob,
  lines: unknown[][],
  firstNumber: number,
  reader: LineReader,
  divs: string[],
) {
  const { access, template } = reader;
  const writer = new FormWriter(access);
  const notes = [...job.notes];
  let { created } = job;
  for (const [index, cells] of lines.entries()) {
    try {
      const data = reader.read(cells);
      if (!data.length) continue;
      writer.create(
        contentFrom({ templateId: template.templateId, title: titleOf(template, data), divs, data }),
      );
      created += 1;
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      notes.push(`Line ${firstNumber + index} was left out: ${error.message}`);
    }
  }
  return { created, notes: notes.slice(0, MOST_NOTES + 1) };
}

function titleOf({ titleTpl = "", name }: Template, data: readonly DataEntry[]): string {
  const valueAt = (key: string) => data.find(({ k }) => k === key)?.v;
  const title = titleTpl.replace(/\{([^{}]+)\}/g, (_, key) => String(valueAt(key) ?? ""));
  return title.replace(/\s+/g, " ").trim() || name;
}
