import type { FormAccess } from "../forms/FormAccess.ts";
import { Refusal } from "../http/Refusal.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";
import type { StoredFile } from "./StoredFile.ts";

interface Named {
  fileId?: unknown;
}

/** A file belongs to whoever sent it, and to all who may see something that holds it. */
export function maySeeFile(access: FormAccess, { fileId, userId }: StoredFile): boolean {
  const { store, caller } = access;
  if (userId === caller.userId) return true;
  const templates = visibleTemplates(store, caller);
  if (
    templates.some(({ files, attachments }) =>
      [...files, ...attachments].some((each) => each.fileId === fileId),
    )
  )
    return true;
  for (const { formId, timestamp } of store.formVersions.each("file", fileId, { descending: true })) {
    const form = store.forms.get(formId);
    if (form && access.may("view", form) && timestamp >= (access.firstVersion(form) ?? "")) return true;
  }
  return false;
}

/** Ends a request whose body names a file that isn't the caller's to name. Those that were there before stay. */
export function mustSeeFiles(access: FormAccess, named: Named[], before: Named[] = []): void {
  const kept = new Set(before.map(({ fileId }) => fileId));
  for (const { fileId } of named) {
    const file = kept.has(fileId) ? undefined : access.store.files.get(String(fileId));
    if (file && !maySeeFile(access, file) && !isLeftOver(access, file))
      throw new Refusal(403, "You have no right to one of these files.");
  }
}

/** A colleague sent it from the same device, or its document was deleted after a copy had been made. */
function isLeftOver({ store, caller }: FormAccess, { fileId, tenantId, isLoose }: StoredFile): boolean {
  return isLoose === true && tenantId === caller.tenantId && store.formVersions.count("file", fileId) === 0;
}
