import type { DataEntry } from "../../base/entries/DataEntry";
import { namedPath, type RowNames } from "../../base/entries/rowNames";
import { reportFailure } from "../../base/events/reportFailure";
import type { ReportProgress } from "../../core/requests/Queue";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { FileIO } from "../files/FileIO";
import { FileService } from "../files/FileService";
import { keepFiles } from "../files/keptFiles";
import { ResourceService } from "../resources/ResourceService";
import { Form } from "./Form";
import { Forms } from "./Forms";
import { hasConflicts } from "./hasConflicts";
import { type ServerForm, toLocalForm } from "./ServerForm";
import { shownFilesOf } from "./shownFilesOf";
import { tellOfStaying } from "./tellOfStaying";

/** What the new documents shall be, as the user chose it. The server reads it as it is. */
export interface MergeOptions {
  targetId?: string;
  templateId?: string;
  /** One of the merge actions. */
  action?: number;
  defaultDataSetName?: string;
  /** Partners who get a document each. */
  syncTo?: readonly string[];
  taskEventId?: string;
  isBatchCreate?: boolean;
}

export interface MergeRequest {
  /** The documents to create others from. */
  forms: readonly { formId?: string }[];
  mergeOptions: MergeOptions;
  /** The key paths of table rows, when documents are made of these. */
  plucks?: readonly string[] | null;
  /** What the rows are called: others may have moved them since. */
  rowNames?: RowNames;
  /** Each source or row gives a document of its own; otherwise all together give one. */
  isBatchCreate?: boolean;
  /** Values that the new documents of a batch start with. */
  prefillData?: readonly DataEntry[];
  progress?: ReportProgress;
  /** From then on, no more are created, and this device keeps none. Those that the server keeps already stay. */
  isCancelled?: () => boolean;
  /** Is called for each origin of which nothing came: with the error, or without one where only files are missing. */
  onFailure?: (origin: MergeOrigin, error?: unknown) => void;
}

/** What one request makes its document of. */
export interface MergeOrigin {
  formIds: readonly (string | undefined)[];
  pluck?: string;
  row?: string;
}

export interface MergeResult {
  isBatchCreate: boolean;
  /** The new document stands above its sources, not below. */
  createAsParent: boolean;
  /** The server keeps all the new documents already. */
  createRemote: boolean;
  /** The one to show. */
  form: Form;
  forms: readonly Form[];
}

type MergeBody = MergeOrigin & MergeOptions & Pick<MergeRequest, "prefillData">;

interface MergeAnswer {
  origin: MergeOrigin;
  createAsParent?: boolean;
  createRemote?: boolean;
  form?: ServerForm;
  forms?: ServerForm[];
  /** A line for each document that the new one was to replace and hasn't. */
  staying?: string[];
}

/** Creates documents from others. Those that the server doesn't keep itself become documents of this device. */
export async function mergeForms(request: MergeRequest): Promise<MergeResult> {
  const { isBatchCreate = false, progress, isCancelled } = request;
  progress?.("+");
  try {
    await Account.ensureLogin();
    const answers = await sendAll(isBatchCreate ? batchRequests(request) : [wholeRequest(request)], request);
    const stored = answers.filter((answer) => answer.createRemote).flatMap(documentsIn);
    const kept = await keepOnDevice(
      answers.filter((answer) => !answer.createRemote),
      request,
    );
    const forms = [...stored.map((document) => toLocalForm(document)), ...kept];
    const createRemote = forms.length > 0 && kept.length === 0;
    const form = createRemote ? forms[0] : forms.at(-1);
    if (!form && isCancelled?.()) return await Promise.reject();
    if (!form) throw new Error("Error during form merge operation");
    const createAsParent = answers.some((answer) => answer.createAsParent);
    tellOfStaying(answers.flatMap(({ staying = [] }) => staying));
    return { isBatchCreate, createAsParent, createRemote, form, forms };
  } finally {
    progress?.("-");
  }
}

function wholeRequest({ forms, mergeOptions, plucks, rowNames }: MergeRequest): MergeBody {
  const row = plucks ? rowOf(plucks[0], rowNames) : {};
  return { formIds: forms.map(({ formId }) => formId), ...row, ...mergeOptions };
}

function rowOf(pluck: string, rowNames?: RowNames): Pick<MergeOrigin, "pluck" | "row"> {
  return rowNames ? { pluck, row: namedPath(rowNames, pluck) } : { pluck };
}

/** One document can give one for each of its rows. Several give one each, all from the same row. */
function batchRequests({ forms, mergeOptions, plucks, rowNames, prefillData }: MergeRequest): MergeBody[] {
  const prefill = prefillData?.length ? { prefillData } : {};
  const rows = plucks?.length ? plucks.map((pluck) => rowOf(pluck, rowNames)) : [{}];
  return forms.flatMap(({ formId }) =>
    (forms.length === 1 ? rows : rows.slice(0, 1)).map((row) => ({
      formIds: [formId],
      ...row,
      ...mergeOptions,
      ...prefill,
    })),
  );
}

/** Requests that fail have been reported, and are left out. */
async function sendAll(
  bodies: readonly MergeBody[],
  { progress, isCancelled, onFailure }: MergeRequest,
): Promise<MergeAnswer[]> {
  for (const _ of bodies) progress?.("+");
  const requests = bodies.map((jsonData) =>
    Request.post<MergeAnswer>({ url: "form/merge/", jsonData, once: true, isHeldBack: isCancelled }),
  );
  const outcomes = await Promise.allSettled(
    requests.map((request) => request.finally(() => progress?.("-"))),
  );
  return outcomes.flatMap((outcome, index) => {
    if (outcome.status === "fulfilled") return { ...outcome.value, origin: bodies[index] };
    if (outcome.reason || !isCancelled?.()) onFailure?.(bodies[index], outcome.reason);
    return [];
  });
}

function documentsIn({ form, forms = form ? [form] : [] }: MergeAnswer): ServerForm[] {
  return forms;
}

/** A document whose template or files don't arrive is left out. */
async function keepOnDevice(
  answers: readonly MergeAnswer[],
  { progress, isCancelled, onFailure }: MergeRequest,
): Promise<Form[]> {
  if (!answers.length) return [];
  const documents = answers.flatMap(documentsIn);
  const templates = ResourceService.syncFor(documents);
  const files = documents.flatMap((document) => document.files ?? []);
  const fetchOne = async (document: ServerForm, origin: MergeOrigin) => {
    progress?.("+");
    try {
      await templates;
      await FileIO.download(shownFilesOf(document), progress);
      return newForm(document);
    } catch (error) {
      reportFailure(error);
      if (error) onFailure?.(origin);
      return [];
    } finally {
      progress?.("-");
    }
  };
  const forms = await keepFiles(files, async () => {
    const fetched = await Promise.all(
      answers.flatMap((answer) => documentsIn(answer).map((document) => fetchOne(document, answer.origin))),
    );
    const made = isCancelled?.() ? [] : fetched.flat();
    Forms.add(...made);
    return made;
  });
  if (isCancelled?.()) await FileService.remove(files);
  return forms;
}

function newForm(document: ServerForm): Form {
  const { resultsAsOf } = document;
  const form = toLocalForm(Form.reset(document));
  form.set({ phantom: true, valid: !hasConflicts(form), resultsAsOf, dayOfResults: resultsAsOf });
  return form;
}
