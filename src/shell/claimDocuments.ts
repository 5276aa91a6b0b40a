import { titleOf } from "../base/calculation/applyTpl";
import { ClosedForm } from "../base/calculation/ClosedForm";
import type { DataEntry } from "../base/entries/DataEntry";
import { contentOf } from "../base/entries/DocumentData";
import { deviceOwner } from "../base/page/deviceOwner";
import { loaded } from "../base/records/records";
import { detailOf } from "../base/templates/valueFilledIn";
import { counted } from "../base/text/counted";
import { html } from "../base/text/html";
import { removeKeyIndices } from "../base/text/strings";
import { withProgress } from "../core/requests/withProgress";
import { Account } from "../core/session/Account";
import { accountOf } from "../core/session/presentOwner";
import type { AbstractForm } from "../data/documents/AbstractForm";
import { Form } from "../data/documents/Form";
import { FormService } from "../data/documents/FormService";
import { Forms, formsStorage } from "../data/documents/Forms";
import { submittedSignedOut } from "../data/documents/uploadForms";
import { Template } from "../data/templates/Template";
import { UI } from "../ui/UI";
import { adoptDocument, readDesigns, type StoredDesigns } from "./adoptDocument";

type Row = Readonly<Record<string, unknown>>;

/**
 * Gives the user the documents that were begun while nobody was signed in, if they are for the same company. Where somebody
 * else may have begun one, the user is asked, and otherwise it waits for its author to sign in. Somebody who was deleted and
 * added again is asked, too. What was submitted then is sent now.
 * @param shown what the user was working on while signing in
 */
export async function claimDocuments(shown?: AbstractForm): Promise<void> {
  const rows = await unclaimed();
  const designs = await readDesigns();
  for (const row of rows) {
    const id = String(row.id);
    const isInHand = submittedSignedOut.get(id) ?? id === shown?.getId();
    const isOwn = isInHand || isSurelyOwn(row) || (await UI.confirm("Documents In Progress", question(row)));
    const present = (await unclaimed()).find((each) => String(each.id) === id); // another tab may have asked, too
    if (present && isOwn) claim(present, designs);
    else if (present) leaveToAuthor(id);
  }
  const submitted = Forms.records.filter(({ id }) => submittedSignedOut.has(id));
  submittedSignedOut.clear();
  if (!submitted.length) return;
  await withProgress(undefined, (report) => FormService.upload(submitted, report));
  UI.ghostMsg(`${counted(submitted.length, "document")} submitted.`);
}

function claim(row: Row, designs: StoredDesigns): void {
  const own = Forms.find(String(row.id));
  if (own) own.set({ begunAs: undefined });
  else adoptDocument(inOwnName(row, designs.templates), designs);
}

/** It waits unseen until somebody else signs in, and is asked. */
function leaveToAuthor(id: string): void {
  const form = Forms.find(id);
  if (!form) return;
  form.set({ isOthers: true });
  Forms.remove(form, "commit");
}

/** A document with the user's details where its template has filled in those of whoever was signed in before. */
function inOwnName(row: Row, templates: readonly Row[]): Row {
  const document = loaded(Form, row);
  const { begunAs, templateId } = document;
  const stored = templates.find((each) => each.templateId === templateId);
  const user = Account.getUser();
  if (!stored || !begunAs || !user) return row;
  const template = loaded(Template, stored);
  const fields = new Map(template.keyMap.map(({ key, properties }) => [key, properties]));
  const ownValue = ({ k, v }: DataEntry) => {
    const { autofill, autofillPrefix = "" } = fields.get(removeKeyIndices(k)) ?? {};
    const [former, own = ""] = [begunAs, user].map((each) => detailOf(each, autofill));
    return former && v === `${autofillPrefix}${former}` ? `${autofillPrefix}${own}` : v;
  };
  const data = document.data.map((entry) => ({ ...entry, v: ownValue(entry) }));
  const values = data.flatMap(({ k, v }, at) => (v === document.data[at].v ? [] : k));
  const news = { formulas: [], values };
  const form = new ClosedForm({ ...contentOf(document), data }, template, "screen", () => true, news);
  return { ...row, title: titleOf(form), data: form.data };
}

async function unclaimed(): Promise<Row[]> {
  const { data } = await formsStorage.read();
  const present = accountOf(deviceOwner.current);
  const { formerIds = [] } = Account.getUser() ?? {};
  return data.filter(({ begunAs, heldFor }) => {
    const { userId, tenantId, partnerId } = accountOf(String(heldFor));
    const isSameCompany = tenantId === present.tenantId && partnerId === present.partnerId;
    return (begunAs || formerIds.includes(userId)) && isSameCompany;
  });
}

/** Nobody else has ever signed in on this device. */
function isSurelyOwn({ heldFor }: Row): boolean {
  return heldFor === deviceOwner.current && !deviceOwner.isShared;
}

function question({ title }: Row): string {
  return html`Begun on this device, and not sent yet:<br>${String(title || "Without a title")}<br><br>Is this your work?`;
}
