import { flag, list, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { FormerSettings } from "../../base/templates/formerSettings";
import type { FormulaTimes } from "../../base/templates/formulaTimes";
import { Account } from "../../core/session/Account";
import { apiStorage } from "../apiStorage";
import { AbstractTemplate } from "./AbstractTemplate";

/** A template as it travels to the server and back. */
export class TemplateIO extends record(
  {
    templateId: text(undefined, { readOnly: true }),
    lockedBy: text(undefined, { readOnly: true }),
    /** The server has the same version as this device. */
    unchanged: flag(undefined, { readOnly: true }),
    formerProposals: list<FormerSettings>({ readOnly: true }),
    formulaTimes: value<FormulaTimes>(() => ({}), { readOnly: true }),
  },
  { id: "templateId", update: "all" },
  AbstractTemplate,
) {
  /**
   * Creates or replaces the template on the server, and takes over what it stored. Sending it again is safe: the
   * server recognizes it by its `id`, which no other device may send.
   */
  send(id: string, changedFrom?: { group: string }): Promise<void> {
    const storage = apiStorage<TemplateIO>("template/", {
      body: (stored) => ({ ...stored, id, changedFrom }),
    });
    return Account.whileSignedIn({}, () => (this.templateId ? storage.update(this) : storage.create(this)));
  }
}
