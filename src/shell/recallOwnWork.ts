import { deviceOwner } from "../base/page/deviceOwner";
import type { Collection } from "../base/records/Collection";
import type { Entity } from "../base/records/Entity";
import { loaded } from "../base/records/records";
import { html } from "../base/text/html";
import { Account } from "../core/session/Account";
import type { AccountChoice } from "../core/session/CurrentUser";
import { accountOf } from "../core/session/presentOwner";
import type { AbstractForm } from "../data/documents/AbstractForm";
import { formsStorage } from "../data/documents/Forms";
import { isHeldForOwner } from "../data/heldFor";
import { List } from "../data/lists/List";
import { Lists } from "../data/lists/Lists";
import { Template } from "../data/templates/Template";
import { Templates } from "../data/templates/Templates";
import { UI } from "../ui/UI";
import { adoptDocument, readDesigns } from "./adoptDocument";
import { claimDocuments } from "./claimDocuments";

/**
 * Shows the user the way back to unsent documents, templates and lists that were begun for another company or partner.
 * The documents of a partner that can't be chosen any more are shown here from now on, and so is what somebody had designed
 * before being deleted and added again.
 */
export async function recallOwnWork(shown?: AbstractForm): Promise<void> {
  await claimDocuments(shown);
  const designs = await readDesigns();
  const { templates, lists } = designs;
  const { data: documents } = await formsStorage.read();
  const unsent = [...documents, ...[...templates, ...lists].filter((row) => row.dirty || row.phantom)];
  const { userId, formerIds = [], tenantId, tenants = [], partners = [] } = Account.getUser() ?? {};
  const places = new Set<string>();
  for (const row of unsent.filter((row) => !isHeldForOwner(row))) {
    const held = accountOf(String(row.heldFor));
    if (formerIds.includes(held.userId) && held.tenantId === tenantId) {
      if (templates.includes(row)) await adoptChanged(Templates, loaded(Template, row), "templateId");
      if (lists.includes(row)) await adoptChanged(Lists, loaded(List, row), "listId");
    }
    if (held.userId !== userId) continue;
    const company = nameIn(tenants, held.tenantId) ?? "another company";
    const partner = nameIn(partners, held.partnerId);
    if (!held.partnerId) places.add(`${company}, without a partner`);
    else if (held.tenantId !== tenantId) places.add(`${company}, with a partner`);
    else if (partner) places.add(`${company}, with the partner ${partner}`);
    else if (documents.includes(row)) adoptDocument(row, designs);
  }
  if (places.size) tellOf([...places]);
}

/** What somebody had changed before being deleted and added again takes the place of the copy that the server has sent. */
async function adoptChanged<R extends Entity>(
  store: Collection<R>,
  record: R,
  idName: string,
): Promise<void> {
  const id = record.get(idName);
  const copies = id ? store.records.filter((other) => other.get(idName) === id) : [];
  for (const copy of copies) await store.erase(copy);
  record.setByName({ heldFor: deviceOwner.current });
  store.add(record);
}

function nameIn(choices: readonly AccountChoice[], id: string): string | undefined {
  return choices.find(({ tenantId }) => tenantId === id)?.name;
}

function tellOf(places: readonly string[]): void {
  void UI.alert(
    "Work In Progress",
    html`This device keeps unsent work of yours for:<br>${places}<br><br>Choose "Switch Account" in the user menu to finish it.`,
  );
}
