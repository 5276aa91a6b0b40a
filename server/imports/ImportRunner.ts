/*
 * Makes documents of the lines of an uploaded file while the server goes on with other work.
 * `start` stores a job and lets a run begin once that is committed. The run shows all portions of
 * lines to a `LineReader`, finds the lines whose documents exist already, and then either ends
 * with a question or writes portion after portion, each in a transaction of its own. The stored
 * job is what the run, its log and a cancelling share: it is read afresh for each change, and
 * holds the notes, the count of documents and the last line dealt with.
 */
import { setImmediate } from "node:timers/promises";
import { deserialize } from "node:v8";
import { clock } from "../../src/base/dates/clock.ts";
import { timestamp } from "../../src/base/dates/times.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { convertStringToReverseDD } from "../../src/base/numbers/coordinates.ts";
import { counted } from "../../src/base/text/counted.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../base/Refusal.ts";
import { contentFrom } from "../forms/contentFrom.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { FormWriter } from "../forms/FormWriter.ts";
import { type CalledForm, formsCalled } from "../forms/formsCalled.ts";
import { workOut } from "../forms/workOut.ts";
import type { Import, ImportJob, LeftOutLines } from "../records/Import.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { callerIn } from "../session/requireSession.ts";
import { transactAnew } from "../store/findAside.ts";
import { judgedContent } from "../store/judgedContent.ts";
import type { Store } from "../store/openStore.ts";
import { sharedTemplate } from "../templates/visibleTemplates.ts";
import { type LineMarks, LineReader } from "./LineReader.ts";
import { LINES_AT_ONCE, readLines } from "./readLines.ts";

/**
 * Also limits the heads of columns that a note names and the ranges that a question names. Refused
 * lines beyond it aren't lost: `createAll` gathers them in `others`.
 */
const MOST_NOTES = 20;
/**
 * Keeps the job's record small when refused lines lie scattered. Lines past this limit are still
 * counted, but no longer named.
 */
const MOST_RANGES = 1000;

interface Source {
  caller: Caller;
  templateId: string;
  divs: string[];
  bytes: Buffer;
  map: Import["map"];
  /**
   * What becomes of lines whose documents are there already: they are left out when not given. Who is asked about them is also
   * asked about columns that fill no field.
   */
  repeated?: "ask" | "import";
  /** Whether the user writes the day before the month. */
  isDayFirst?: boolean;
}

type Question = NonNullable<ImportJob["question"]> & { unknown: string[] };

/** Makes a document of each line of an uploaded file, in the background. A line that is wrong is left out and named. */
export class ImportRunner {
  /** What resolves when a job has ended, by its id. */
  readonly running = new Map<string, Promise<void>>();
  /**
   * Looked at between portions, so that a transaction under way is completed first. Nothing sets
   * it back.
   */
  #isStopping = false;

  constructor(readonly store: Store) {}

  start(
    { importId, tenantId, divs, map }: Import,
    source: Omit<Source, "divs" | "map">,
    sessionId: string,
  ): ImportJob {
    const { store } = this;
    const job = store.importJobs.put({
      sessionId,
      importId,
      tenantId,
      user: source.caller.user.name,
      timestamp: new Date(clock.now()).toISOString(),
      created: 0,
      notes: [],
    });
    // The run changes the stored job from its first note on, and `#change` throws where there is
    // none, so it has to wait for the commit.
    store.afterCommit(() => {
      // A `Refusal` is dealt with in `#run`; what arrives here is unexpected. As it is caught,
      // `stop` never sees a rejected promise. The job stays unfinished, and its log says
      // "Interrupted".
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
    // Waits for runs to notice the flag, and aborts none. Their jobs stay unfinished, with
    // `readTo` telling how far they got.
    await Promise.all(this.running.values());
  }

  /** A job as the log shows it. */
  logOf(job: ImportJob) {
    const { sessionId, user, timestamp, created, notes, others, isCancelled, isFinished, question } = job;
    // A job that is neither finished nor running was cut short, for example by a restart of the
    // server. It falls through to the lines below, which begin with how it ended.
    if (!isFinished && this.running.has(sessionId)) return { sessionId, user, timestamp, isCancelled };
    const lines = [
      ...(isFinished ? [] : [endingOf(job)]),
      question ? "Nothing was imported." : `${counted(created, "document")} created.`,
      ...notes,
      ...(others ? [describe(others)] : []),
    ];
    return { user, timestamp, isCancelled, question, msg: lines.join("\n") };
  }

  async #run(sessionId: string, source: Source): Promise<void> {
    try {
      const { header, portions, delimiter, notes = [], refusal } = await readLines(source);
      if (refusal) throw new Refusal(400, refusal);
      // Called again when the template has changed, since a reader's columns, choices and patterns
      // belong to one state of it. The new reader has to learn the spelling from all portions
      // again: a date near the end can settle how one at the top is meant.
      const startReading = async () => {
        const { access, template } = this.#present(source);
        const reader = new LineReader(access, template, header, { ...source, delimiter });
        await reader.loadDataViews();
        const unknown = reader.unknownHeads.slice(0, MOST_NOTES);
        if (unknown.length)
          await this.#note(sessionId, `Columns without a field of their own: ${unknown.join(", ")}`);
        for (const portion of portions) {
          reader.learnSpelling(deserialize(portion));
          // Lets other requests have their turn between portions, as the work on a portion blocks
          // the event loop.
          await setImmediate();
        }
        return reader;
      };
      let reader = await startReading();
      for (const note of notes) await this.#note(sessionId, note);
      const { known, ...found } = await this.#findKnown(sessionId, reader, portions, source);
      const unknown = reader.unknownHeads.slice(0, MOST_NOTES);
      const question = { ...found, known: known.size, unknown };
      if (this.#isStopping || (await this.#asks(sessionId, source, question))) return;
      // The index moves on only when a portion is skipped or written, so that one met by a changed
      // template is tried again with a new reader.
      for (let index = 0; index < portions.length; ) {
        const firstNumber = 2 + index * LINES_AT_ONCE;
        const numbers = Array.from({ length: LINES_AT_ONCE }, (_, at) => firstNumber + at);
        // Saves a transaction where nothing is left to do. A shorter last portion doesn't get
        // here, as the numbers past its end are never known.
        if (numbers.every((line) => known.has(line))) {
          index += 1;
          continue;
        }
        // The rights, the template, the documents and the progress belong to one transaction, so
        // `readTo` can't tell of lines whose documents weren't stored.
        const { isCancelled, readTo = 0 } = await this.#change(sessionId, (job) => {
          const { access, template } = this.#present(source);
          // An empty change leaves `readTo` where it was, below `firstNumber`. By this the code
          // after the transaction sees that nothing was written.
          if (job.isCancelled || template.lastChange !== reader.template.lastChange) return {};
          const { divs } = source;
          return createAll(access, job, deserialize(portions[index]), firstNumber, reader, { divs, known });
        });
        if (isCancelled || this.#isStopping) return;
        if (readTo >= firstNumber) index += 1;
        else reader = await startReading(); // for the template as it is now
        await setImmediate();
      }
      const rounded = reader.roundedColumns.slice(0, MOST_NOTES).join(", ");
      if (rounded) await this.#note(sessionId, `Rounded as the sheet shows them: ${rounded}`);
      await this.#change(sessionId, () => ({ isFinished: true }));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      await this.#change(sessionId, ({ notes, readTo }) => ({
        isFinished: !readTo,
        notes: [error.message, ...notes],
      }));
    }
  }

  /**
   * The numbers of the lines whose documents are there already: those that were made of such a line, and those that are called so.
   * Of several that say the same, as many are as there are such documents.
   */
  async #findKnown(
    sessionId: string,
    reader: LineReader,
    portions: readonly Uint8Array[],
    { repeated }: Source,
  ): Promise<Omit<Question, "known" | "unknown"> & { known: ReadonlySet<number> }> {
    const { forms, importJobs, transaction } = this.store;
    // With nothing known, all lines count as new. This is also given when the run is to end, which
    // the callers check for themselves.
    const none = { known: new Set<number>(), lines: 0 };
    if (repeated === "import") return none;
    const known = new Set<number>();
    const marked = new Map<number, LineMarks>();
    const left = new Map<string, number>();
    for (const [index, portion] of portions.entries()) {
      if (this.#isStopping || importJobs.get(sessionId)?.isCancelled) return none;
      const findIn = (portionLines: unknown[][]) =>
        portionLines.forEach((cells, at) => {
          const marks = reader.marksOf(cells);
          if (!marks) return;
          const line = 2 + index * LINES_AT_ONCE + at;
          marked.set(line, marks);
          // Asked of the store once for each id, then counted down. With two such documents and
          // three equal lines, the count goes 2, 1, 0: the first two lines are known and the third
          // is new.
          const count = left.get(marks.id) ?? forms.count("creator", marks.id);
          left.set(marks.id, count - 1);
          if (count > 0) known.add(line);
        });
      await transaction(() => findIn(deserialize(portion)), { confirms: false });
      await setImmediate();
    }
    const { same, others } = await findCalled(reader, marked, known);
    // Has to come before `findAlike`, which reports only lines that are still new, and compares
    // them with the names of known ones.
    for (const line of [...same, ...others]) known.add(line);
    const differing = describeCalled(others, (count) => {
      const differ = count === 1 ? "differs" : "differ";
      return `${count} of them ${differ} from the document with the same ${reader.namingColumns}`;
    });
    const alike = describeCalled(findAlike(marked, known), (count) => {
      const have = count === 1 ? "has" : "have";
      return `${counted(count, "new line")} ${have} the same ${reader.namingColumns} as another line`;
    });
    return { known, lines: marked.size, differing, alike };
  }

  /** Whether the job ends with a question: its user wants to be asked before lines or columns are left out. */
  async #asks(sessionId: string, { repeated }: Source, question: Question): Promise<boolean> {
    const { known, lines, unknown, differing, alike } = question;
    // Repeated lines, columns without a field and new lines of the same name are each reason
    // enough to ask. Without "ask", the same findings just become notes.
    const isAsked = repeated === "ask" && (known + unknown.length > 0 || alike !== undefined);
    const found = `${known} of ${counted(lines, "line")} ${known === 1 ? "is" : "are"} there already`;
    if (known) await this.#note(sessionId, `${found}${isAsked ? "" : ", and left out"}.`);
    if (differing) await this.#note(sessionId, differing);
    if (alike) await this.#note(sessionId, alike);
    if (!isAsked || this.store.importJobs.get(sessionId)?.isCancelled) return false;
    // The run ends here with no document made, so the log says "Nothing was imported."
    await this.#change(sessionId, () => ({ isFinished: true, question }));
    return true;
  }

  /** The template, and what the user may do, at this moment: an import can take long. */
  #present({ caller, templateId }: Source): { access: FormAccess; template: Template } {
    const { store } = this;
    // Looked up anew for each portion, so an import ends with a refusal once its user has lost the
    // right or the template is gone.
    const present = callerIn(store, caller.session, caller.timeZone);
    if (!present?.has("ImportAdmin"))
      throw new Refusal(403, "Whoever began this has no right to import any more.");
    const template = sharedTemplate(store, present, templateId);
    if (!template) throw new Refusal(404, "The template of this import is missing.");
    return { access: new FormAccess(store, present), template };
  }

  async #note(sessionId: string, note: string): Promise<void> {
    // The set keeps a note from appearing twice when a new reader finds the same columns again.
    await this.#change(sessionId, ({ notes }) => ({ notes: [...new Set([...notes, note])] }));
  }

  /**
   * `work` gets the job as stored at that moment and returns just the fields to change. It has to
   * be synchronous, as its result is used at once.
   */
  #change(sessionId: string, work: (job: ImportJob) => Partial<ImportJob>): Promise<ImportJob> {
    const { importJobs } = this.store;
    return transactAnew(this.store, () => {
      const job = importJobs.get(sessionId);
      if (!job) throw new Error("The import job is gone.");
      return importJobs.change(job, work(job));
    });
  }
}

/**
 * The lines whose documents are there already by what identifies them, apart from the documents of lines that are known. A
 * document's own line is the one that says the same, if there is one, and not a copy that was changed.
 */
async function findCalled(
  reader: LineReader,
  marked: ReadonlyMap<number, LineMarks>,
  known: ReadonlySet<number>,
): Promise<{ same: number[]; others: number[] }> {
  const lines = [...marked.keys()].filter((line) => !known.has(line));
  const namesOf = (line: number) => {
    // `marksOf` gives a `formId` only where there are no names. A line with neither finds no
    // document and counts as new.
    const { names, formId } = marked.get(line)!;
    return formId ? [formId] : names;
  };
  const left = new Map<string, number>();
  const said = new Set<string>();
  for await (const portion of documentsCalled(reader, new Set(lines.flatMap(namesOf))))
    for (const document of portion) {
      said.add(reader.idOfDocument(document));
      for (const name of document.called) left.set(name, (left.get(name) ?? 0) + 1);
    }
  // Uses up one document for each name of the line that still has one, so that a document accounts
  // for no more lines than it should.
  const takesOne = (line: number) => {
    const found = namesOf(line).filter((name) => left.get(name));
    for (const name of found) left.set(name, left.get(name)! - 1);
    return found.length > 0;
  };
  known.forEach(takesOne);
  const saysSame = (line: number) => said.has(marked.get(line)!.id);
  const same = lines.filter(saysSame).filter(takesOne);
  return { same, others: lines.filter((line) => !saysSame(line)).filter(takesOne) };
}

/** The documents that have one of the names, or that id. */
async function* documentsCalled(
  { access, template }: LineReader,
  names: ReadonlySet<string>,
): AsyncGenerator<CalledForm[]> {
  const { primaryKeyStringTemplates, templateId } = template;
  if (!names.size) return;
  for (const pattern of primaryKeyStringTemplates) yield* formsCalled(names, pattern, templateId, access);
  // The set can hold ids beside names, so the names are looked up as ids too. Forms of other
  // templates are dropped.
  yield* access.readInPortions([...names], (form) => {
    if (form.content.templateId !== templateId) return [];
    const { data } = access.forDevice(form, judgedContent(access.store, form));
    return [{ form, data, called: [form.formId] }];
  });
}

/** The lines that would make a document that is called like that of another line. */
function findAlike(marked: ReadonlyMap<number, LineMarks>, known: ReadonlySet<number>): number[] {
  const taken = new Set([...known].flatMap((line) => marked.get(line)!.names));
  return [...marked].flatMap(([line, { isWrong, names }]) => {
    if (isWrong || known.has(line)) return [];
    const isAlike = names.some((name) => taken.has(name));
    for (const name of names) taken.add(name);
    return isAlike ? line : [];
  });
}

function createAll(
  access: FormAccess,
  job: ImportJob,
  lines: unknown[][],
  firstNumber: number,
  reader: LineReader,
  { divs, known }: { divs: string[]; known: ReadonlySet<number> },
) {
  const { template } = reader;
  const writer = new FormWriter(access);
  const { templateId } = template;
  // A copy, so that the stored job changes only through what is returned.
  const notes = [...job.notes];
  let { created, others } = job;
  /** Does something with a line, which is left out where that is refused. */
  const unlessRefused = <T>(line: number, work: () => T): T | undefined => {
    try {
      return work();
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // Notes about the whole file count towards the limit too, so fewer than `MOST_NOTES` lines
      // may be named one by one.
      if (notes.length < MOST_NOTES) notes.push(`Line ${line} was left out: ${error.message}`);
      else others = withLine(others, line);
      return undefined;
    }
  };

  // The numbers are given before known lines are taken out, since they follow from the position in
  // the portion.
  const unknown = lines.flatMap((cells, index) => {
    const line = firstNumber + index;
    return known.has(line) ? [] : { line, cells };
  });
  // Has to precede `read`, which looks up what didn't match and tests no pattern itself.
  reader.checkPatterns(unknown.map(({ cells }) => cells));
  const entered = unknown.flatMap(({ line, cells }) => {
    const data = unlessRefused(line, () => reader.read(cells));
    // An empty line gives no entries and is passed over without a note; a refused one has got its
    // note already.
    return data?.length ? { line, data } : [];
  });
  const documents = entered.map(({ data }) => ({ data, files: [], begunWith: template.lastChange }));
  for (const [index, { data, title }] of workOut(access, template, { documents }).entries())
    unlessRefused(entered[index].line, () => {
      // Taken from what was read, not from what was worked out of it: a later import compares the
      // id of the bare line.
      const formerCreators = [reader.idOf(entered[index].data)];
      const locationMarkers = placesIn(data, template);
      const content = contentFrom({ templateId, title, divs, data, locationMarkers });
      writer.create(content, undefined, undefined, { formerCreators });
      // Reached only if `create` didn't throw, so refused documents aren't counted.
      created += 1;
    });
  return { created, notes, others, readTo: firstNumber + lines.length - 1 };
}

/** For the map: devices note the same when such a place is typed. */
function placesIn(data: readonly DataEntry[], { locationSettings }: Template) {
  return data.flatMap(({ k: key, v }) => {
    // Keys inside tables carry the index of their row, while the setting is compared without it.
    const isNoted = locationSettings?.saveFromKeys?.includes(removeKeyIndices(key));
    const coordinates = isNoted && convertStringToReverseDD(v);
    return coordinates ? { key, type: 1, location: { coordinates }, timestamp: timestamp() } : [];
  });
}

function withLine({ count, ranges }: LeftOutLines = { count: 0, ranges: [] }, line: number): LeftOutLines {
  const [from, to] = ranges.at(-1) ?? [];
  if (from !== undefined && to === line - 1)
    return { count: count + 1, ranges: ranges.with(-1, [from, line]) };
  // At the limit the count still grows, and so it exceeds what the ranges cover. `namedLines`
  // recognises cut lists by that.
  return { count: count + 1, ranges: ranges.length < MOST_RANGES ? [...ranges, [line, line]] : ranges };
}

function describe(lines: LeftOutLines): string {
  const { count } = lines;
  return `${counted(count, "more line")} ${count === 1 ? "was" : "were"} left out: ${namedLines(lines)}.`;
}

/** Part of a question, which a long list would hide. */
function describeCalled(lines: number[], say: (count: number) => string): string | undefined {
  const found = lines.reduce<LeftOutLines | undefined>(withLine, undefined);
  if (!found) return undefined;
  const { count, ranges } = found;
  // Cuts the ranges but keeps the full count, so that the text says there are more.
  const named = namedLines({ count, ranges: ranges.slice(0, MOST_NOTES) });
  return `${say(count)} (${count === 1 ? "line" : "lines"} ${named}).`;
}

/** Names the lines, so that they can be corrected. */
function namedLines({ count, ranges }: LeftOutLines): string {
  const named = ranges.map(([from, to]) => (from === to ? `${from}` : `${from}-${to}`));
  const isWhole = count === ranges.reduce((sum, [from, to]) => sum + to - from + 1, 0);
  return `${named.join(", ")}${isWhole ? "" : `, and more after line ${ranges.at(-1)?.[1]}`}`;
}

/** Whoever goes on needs to know where. */
function endingOf({ isCancelled, readTo }: ImportJob): string {
  // Without `readTo` no portion was written, and the text is just "Cancelled." or "Interrupted."
  return `${isCancelled ? "Cancelled" : "Interrupted"}${readTo ? ` after line ${readTo}` : ""}.`;
}
