import { formerFiles } from "../../src/base/templates/formerSettings.ts";
import { Refusal } from "../base/Refusal.ts";
import type { StoredFile } from "../records/StoredFile.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";
import type { FormAccess } from "./FormAccess.ts";

interface Named {
  fileId?: unknown;
}

/** Which files a caller may see. A document can hold thousands of them, so it is read once for all. */
export class VisibleFiles {
  /** By document: from which version on it may be read; nothing when it may not. */
  readonly #readableFrom = new Map<string, string | undefined>();
  #inTemplates: Set<unknown> | undefined;

  constructor(readonly access: FormAccess) {}

  /** A file belongs to whoever sent it, and to all who may see something that holds it. */
  has({ fileId, userId }: StoredFile): boolean {
    const { store, caller } = this.access;
    if (userId === caller.userId) return true;
    this.#inTemplates ??= new Set(
      visibleTemplates(store, caller).flatMap((template) =>
        [...template.files, ...formerFiles(template), ...template.attachments].map((each) => each.fileId),
      ),
    );
    if (this.#inTemplates.has(fileId)) return true;
    return store.formVersions.beside<string>("file", fileId, "form").some(({ value: formId, order }) => {
      const first = this.#firstVersionOf(formId);
      return first !== undefined && order >= first;
    });
  }

  #firstVersionOf(formId: string): string | undefined {
    if (!this.#readableFrom.has(formId)) {
      const form = this.access.store.forms.get(formId);
      const isVisible = form && this.access.may("view", form);
      this.#readableFrom.set(formId, isVisible ? (this.access.firstVersion(form) ?? "") : undefined);
    }
    return this.#readableFrom.get(formId);
  }
}

/** Ends a request whose body names a file that isn't the caller's to name. Those that were there before stay. */
export function mustSeeFiles(access: FormAccess, named: Named[], before: Named[] = []): void {
  const kept = new Set(before.map(({ fileId }) => fileId));
  const visible = new VisibleFiles(access);
  for (const fileId of new Set(named.map((each) => each.fileId))) {
    const file = kept.has(fileId) ? undefined : access.store.files.get(String(fileId));
    if (file && !visible.has(file) && !isLeftOver(access, file))
      throw new Refusal(403, "You have no right to one of these files.");
  }
}

/** A colleague sent it from the same device, or its document was deleted after a copy had been made. */
function isLeftOver({ store, caller }: FormAccess, { fileId, tenantId, isLoose }: StoredFile): boolean {
  const isNamed = () =>
    store.formVersions
      .beside("file", fileId, "form")
      .some(({ value: formId }) => store.forms.includes(formId));
  return isLoose === true && tenantId === caller.tenantId && !isNamed();
}
