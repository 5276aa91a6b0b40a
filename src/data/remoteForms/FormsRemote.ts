import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import type { AbstractForm } from "../documents/AbstractForm";
import { Templates } from "../templates/Templates";
import { FormIO } from "./FormIO";

/** The server's documents that match the last query, in its order. `total` counts those that weren't sent, too. */
class FormsRemoteCollection extends Collection<FormIO> {
  /** What the portal has listed them for, as a text. Their ticks and the place in the list belong to it. */
  listedFor: string | undefined;

  constructor() {
    const params = { skip: 0, page: 1, limit: null };
    super(FormIO, {
      id: "FormsRemote",
      storage: apiStorage("form/", { root: "forms", params, timeout: 60_000 }),
    });
  }
}

export const FormsRemote = new FormsRemoteCollection();

/** Whether the list is out of date once a document was sent: it lacks this one, or shows others that follow its changes. */
export function isOutdatedBy({ formId, templateId }: AbstractForm): boolean {
  return !FormsRemote.find(formId ?? "") || Boolean(Templates.findBy("templateId", templateId)?.hasFollowers);
}
