import { reportFailure } from "../../base/events/reportFailure";
import { loaded } from "../../base/records/records";
import type { AccessRestriction } from "../../base/templates/AccessRestriction";
import { naming } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { presentOwner } from "../../core/session/presentOwner";
import { inPortions } from "../../platform/inPortions";
import type { AttachmentEntry } from "../documents/AttachmentEntry";
import { FileIO } from "../files/FileIO";
import type { FileRef } from "../files/FileRef";
import { FileService } from "../files/FileService";
import { keepFiles } from "../files/keptFiles";
import { idOfCopy } from "../heldFor";
import { markTemplatesLoaded } from "./mirrorTemplates";
import { dropTemplates } from "./removeLocalTemplate";
import { Template } from "./Template";
import { Templates } from "./Templates";

/** What the server says of each template, whether or not it has changed. */
interface Status {
  templateId: string;
  lastChange?: string;
  group?: string;
  index: number;
  published: boolean;
  hidden: boolean;
  /** Follows the user's rights, which change without the template. */
  readOnly?: boolean;
  lockedBy?: string | null;
  accessRestriction?: AccessRestriction | null;
  attachments?: AttachmentEntry[];
}

/** A template as the server sends it. */
interface ServerTemplate {
  templateId: string;
  files?: FileRef[];
  [member: string]: unknown;
}

/** All templates are asked for at once, and wait for each other on a poor line; in milliseconds. */
const TIMEOUT = 230_000;

/** The run under way, and whom it is for. */
let current: { user: string; run: Promise<unknown[]> } | undefined;

/**
 * Takes over the server's templates, but for what was changed here, and returns why some haven't come. Whoever asks while
 * it runs shares it.
 */
export function syncTemplates(): Promise<unknown[]> {
  const user = presentOwner();
  if (current?.user === user) return current.run;
  // What is on its way for the user before is put right by a run of its own.
  const run = (current?.run.then(sync, sync) ?? sync()).finally(() => {
    if (current?.run === run) current = undefined;
  });
  current = { user, run };
  return run;
}

async function sync(): Promise<unknown[]> {
  markTemplatesLoaded(false);
  try {
    await Account.ensureLogin();
    const statuses = await Request.get<Status[]>({ url: "template/status/", accepts: Array.isArray });
    await removeOthers(statuses);
    const failures: unknown[] = [];
    const leaveAsItWas = (failure: unknown) => {
      failures.push(failure);
      reportFailure(failure);
      return [];
    };
    const taken: Promise<FileRef[]>[] = [];
    await inPortions(statuses, (status) => taken.push(takeOver(status).catch(leaveAsItWas)));
    await FileService.remove((await Promise.all(taken)).flat());
    return failures;
  } finally {
    markTemplatesLoaded(true);
  }
}

async function removeOthers(statuses: readonly Status[]): Promise<void> {
  const listed = new Set<string | undefined>(statuses.map(({ templateId }) => templateId));
  const gone = Templates.records.filter((template) => !listed.has(template.templateId) && !isOwn(template));
  await dropTemplates(gone);
}

/** Returns the references to files that the template has no more. */
async function takeOver(status: Status): Promise<FileRef[]> {
  const copy = copyOf(status);
  if (copy && isOwn(copy)) return [];
  if (copy && isCurrent(copy, status)) {
    await refresh(copy, status);
    return [];
  }
  const companyId = userCompany(); // the user can go on for another one while the answer is on its way
  const answer = await Request.get<ServerTemplate>({
    url: `template/${encodeURIComponent(status.templateId)}`,
    timeout: TIMEOUT,
    accepts: naming("templateId"),
  });
  const template = { ...answer, companyId };
  const { files = [] } = template;
  for (const file of files) file.storeId = copy?.files.find((known) => isSame(known, file))?.storeId;
  return keepFiles(files, async () => {
    await FileIO.download(files);
    return store(template);
  });
}

async function refresh(copy: Template, { templateId, ...status }: Status): Promise<void> {
  // What the status leaves out, the template has no more.
  const { group, accessRestriction = null, lockedBy } = status;
  copy.set({ ...status, group, accessRestriction, lockedBy: lockedBy ?? undefined });
  if (copy.files.every(({ storeId }) => storeId)) return;
  await FileIO.download(copy.files);
  if (!isOwn(copy)) copy.touch("files");
}

/** The copy is looked for again: much can happen while files are on their way. */
function store(template: ServerTemplate): FileRef[] {
  const copy = copyOf(template);
  if (!copy) {
    Templates.add(new Template({ ...valuesOf(template), id: idOfCopy(template.templateId) }));
    return [];
  }
  if (isOwn(copy)) return [];
  const before = copy.files;
  copy.set(valuesOf(template));
  return before.filter((file) => !copy.files.some((other) => isSame(file, other)));
}

/** All fields of a template as the device's copy holds them, but for those that are the device's own. */
function valuesOf(template: ServerTemplate): Record<string, unknown> {
  const { id, phantom, dirty, ...values } = loaded(Template, template).getData();
  return values;
}

function copyOf({ templateId }: { templateId: string }): Template | undefined {
  return Templates.findBy("templateId", templateId);
}

/** Whether the template holds what only this device has. */
function isOwn({ dirty, phantom }: Template): boolean {
  return dirty || phantom;
}

/** After a restored backup, the server's template can be the older one. */
function isCurrent({ lastChange: own, companyId }: Template, { lastChange }: Status): boolean {
  return companyId === userCompany() && own === lastChange;
}

function userCompany(): string {
  return Account.getUser()?.tenantId ?? "";
}

function isSame(a: FileRef, b: FileRef): boolean {
  return a.fileId === b.fileId && a.key === b.key && (a.property ?? "src") === (b.property ?? "src");
}
