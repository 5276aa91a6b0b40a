import { reportFailure } from "../../base/events/reportFailure";
import { counted } from "../../base/text/counted";
import { html } from "../../base/text/html";
import { RequestError } from "../../base/transfer/http";
import { wasShown } from "../../core/errors/handleError";
import { PATIENCE, withProgress } from "../../core/requests/withProgress";
import { FormService } from "../../data/documents/FormService";
import type { MergeOrigin, MergeRequest, MergeResult } from "../../data/documents/mergeForms";
import { listedAs } from "../../data/remoteForms/FormsRemoteChildren";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";

/** What new documents are made of, as the user chose it. */
export interface NewFormOptions extends Omit<MergeRequest, "progress" | "isCancelled" | "onFailure"> {
  /** By the data key in the source, the one in the new document. */
  fieldMappings?: Readonly<Record<string, string>>;
}

/** Creates the documents, several only after a question. Nothing when the user says no. */
export async function createFromOptions(
  opener: Pick<AnyController, "underMask">,
  options: NewFormOptions,
): Promise<MergeResult | undefined> {
  if (!options.isBatchCreate) return createOne(opener, options);
  const question = `Create ${counted(countOf(options), "new document")}?`;
  return countOf(options) && (await UI.confirm("Please Confirm", question))
    ? createBatch(options)
    : undefined;
}

/** What is typed meanwhile is meant for the document: no window that counts takes it. */
async function createOne(
  opener: Pick<AnyController, "underMask">,
  options: NewFormOptions,
): Promise<MergeResult | undefined> {
  const failures = new Map<MergeOrigin, unknown>();
  const made = opener.underMask(() => create(options, failures, PATIENCE));
  const result = await made.catch((error) => {
    if ([...failures.values()].some(isForEach)) return undefined;
    if (error && ![...failures.values()].some(wasShown)) UI.ghostMsg("No document could be created.");
    throw error;
  });
  return result ?? createFromOptions(opener, { ...options, isBatchCreate: true });
}

/** What has failed is named, and can be tried again with all that was chosen and entered for it. */
async function createBatch(options: NewFormOptions): Promise<MergeResult | undefined> {
  const failures = new Map<MergeOrigin, unknown>();
  const made = await create(options, failures).catch((error) => {
    if (error && failures.size) return undefined;
    throw error;
  });
  const failed = [...failures.keys()];
  if (!failed.length) UI.ghostMsg(describe(made));
  if (!failed.length || !(await offerRetry(made, failed))) return made;
  const later = await createBatch({ ...options, ...sourcesOf(failed) }).catch(
    (error) => void reportFailure(error),
  );
  return made && later ? joined(made, later) : (made ?? later);
}

function create(
  options: NewFormOptions,
  failures: Map<MergeOrigin, unknown>,
  after?: number,
): Promise<MergeResult> {
  const onFailure = (origin: MergeOrigin, error: unknown) => failures.set(origin, error);
  return withProgress(
    undefined,
    (progress, isCancelled) => FormService.getMerge({ ...options, progress, isCancelled, onFailure }),
    after,
  );
}

/** The server has chosen the target by the documents' values, and each gives one of its own there. */
function isForEach(error: unknown): boolean {
  return error instanceof RequestError && error.status === 422;
}

function countOf({ forms, plucks, mergeOptions }: NewFormOptions): number {
  const origins = forms.length > 1 ? forms.length : (plucks?.length ?? 0);
  return origins * (mergeOptions.syncTo?.length || 1); // each partner gets one of its own
}

async function offerRetry(made: MergeResult | undefined, failed: readonly MergeOrigin[]): Promise<boolean> {
  const lines = [...(made ? [describe(made), ""] : []), "None could be created from:", ...failed.map(nameOf)];
  const { button } = await UI.messageBox({
    title: made ? "Not All Created" : "None Created",
    message: html`${lines}`,
    buttons: { cancel: "Close", yes: "Try Again" },
    buttonCls: { yes: "primary" },
  });
  return button === "yes";
}

function describe({ forms }: Pick<MergeResult, "forms"> = { forms: [] }): string {
  const inProgress = forms.filter(({ phantom }) => phantom).length;
  const tell = (count: number, where: string) =>
    count ? [`${counted(count, "document")} created ${where}.`] : [];
  return [...tell(forms.length - inProgress, "and uploaded"), ...tell(inProgress, "as in-progress")].join(
    " ",
  );
}

function sourcesOf(failed: readonly MergeOrigin[]): Pick<NewFormOptions, "forms" | "plucks"> {
  const formIds = new Set(failed.flatMap((origin) => origin.formIds));
  const plucks = new Set(failed.flatMap(({ pluck }) => pluck ?? []));
  return { forms: [...formIds].map((formId) => ({ formId })), plucks: [...plucks] };
}

function joined(made: MergeResult, later: MergeResult): MergeResult {
  return {
    ...(later.createRemote ? made : later), // it names one of this device, if there is any
    createAsParent: made.createAsParent || later.createAsParent,
    forms: [...made.forms, ...later.forms],
  };
}

/** A row by its number, as the row selection shows it; a document by its title. */
function nameOf({ formIds: [formId], pluck }: MergeOrigin): string | undefined {
  const indices = pluck?.split(".").filter((part) => /^\d+$/.test(part));
  if (indices) return `Row ${indices.map((index) => Number(index) + 1).join(".")}`;
  return listedAs(formId)[0]?.title || formId;
}
