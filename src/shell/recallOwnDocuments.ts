/*
 * Goes through the stored documents that are held for this user under another company or partner.
 * Most cases only add a place to the message shown at the end; a document of the present company
 * whose partner is missing from the user's choices is moved to the present owner instead, in
 * storage and in the loaded forms.
 */
import { deviceOwner } from "../base/page/deviceOwner";
import { loaded } from "../base/records/records";
import { counted } from "../base/text/counted";
import { html } from "../base/text/html";
import { Account } from "../core/session/Account";
import type { AccountChoice } from "../core/session/CurrentUser";
import { accountOf } from "../core/session/presentOwner";
import { Form } from "../data/documents/Form";
import { Forms, formsStorage } from "../data/documents/Forms";
import { isHeldForOwner } from "../data/heldFor";
import { UI } from "../ui/UI";

/**
 * Tells the user the way back to unsent documents that were begun for another company or partner. Those of a partner
 * that can't be chosen any more are shown here from now on.
 */
export async function recallOwnDocuments(): Promise<void> {
  const { data } = await formsStorage.read();
  const { userId, tenantId, tenants = [], partners = [] } = Account.getUser() ?? {};
  const places: string[] = [];
  for (const row of data.filter((row) => !isHeldForOwner(row))) {
    const held = accountOf(String(row.heldFor));
    if (held.userId !== userId) continue;
    const company = nameIn(tenants, held.tenantId) ?? "another company";
    const partner = nameIn(partners, held.partnerId);
    // The order counts: a missing partner leads to adoption only within the present company. With
    // partners P1 and P2 to choose from, this company's document for P3 is adopted, while another
    // company's is just reported.
    if (!held.partnerId) places.push(`${company}, without a partner`);
    else if (held.tenantId !== tenantId) places.push(`${company}, with a partner`);
    else if (partner) places.push(`${company}, with the partner ${partner}`);
    else adopt(row);
  }
  if (places.length) tellOf(places);
}

/**
 * Serves partners too, as their choices also carry the id in `tenantId`.
 */
function nameIn(choices: readonly AccountChoice[], id: string): string | undefined {
  return choices.find(({ tenantId }) => tenantId === id)?.name;
}

function adopt(row: Readonly<Record<string, unknown>>): void {
  const adopted = { ...row, heldFor: deviceOwner.current };
  formsStorage.write(loaded(Form, adopted));
  Forms.loadData([adopted], { add: true });
}

/** @param places one for each document */
function tellOf(places: readonly string[]): void {
  // Counts documents, while the message names each place once: three documents for two places give
  // a count of 3 and two entries.
  const documents = counted(places.length, "unsent document");
  void UI.alert(
    "Documents In Progress",
    html`This device keeps ${documents} of yours for:<br>${[...new Set(places)]}<br><br>Choose "Switch Account" in the user menu to finish the work.`,
  );
}
