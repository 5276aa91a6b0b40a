import { html } from "../base/text/html";
import { Account } from "../core/session/Account";
import type { AccountChoice } from "../core/session/CurrentUser";
import { accountOf } from "../core/session/presentOwner";
import { formsStorage } from "../data/documents/Forms";
import { isHeldForOwner } from "../data/heldFor";
import { listsStorage } from "../data/lists/Lists";
import { templatesStorage } from "../data/templates/Templates";
import { UI } from "../ui/UI";
import { adopt, claimDocuments } from "./claimDocuments";

/**
 * Shows the user the way back to unsent documents, templates and lists that were begun for another company or partner.
 * The documents of a partner that can't be chosen any more are shown here from now on.
 */
export async function recallOwnWork(): Promise<void> {
  await claimDocuments();
  const [documents, templates, lists] = await Promise.all(
    [formsStorage, templatesStorage, listsStorage].map(async (storage) => (await storage.read()).data),
  );
  const unsent = [...documents, ...[...templates, ...lists].filter((row) => row.dirty || row.phantom)];
  const { userId, tenantId, tenants = [], partners = [] } = Account.getUser() ?? {};
  const places = new Set<string>();
  for (const row of unsent.filter((row) => !isHeldForOwner(row))) {
    const held = accountOf(String(row.heldFor));
    if (held.userId !== userId) continue;
    const company = nameIn(tenants, held.tenantId) ?? "another company";
    const partner = nameIn(partners, held.partnerId);
    if (!held.partnerId) places.add(`${company}, without a partner`);
    else if (held.tenantId !== tenantId) places.add(`${company}, with a partner`);
    else if (partner) places.add(`${company}, with the partner ${partner}`);
    else if (documents.includes(row)) adopt(row);
  }
  if (places.size) tellOf([...places]);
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
