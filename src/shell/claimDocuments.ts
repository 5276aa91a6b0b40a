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
import { Form } from "../data/documents/Form";
import { FormService } from "../data/documents/FormService";
import { Forms, formsStorage } from "../data/documents/Forms";
import { submittedSignedOut } from "../data/documents/uploadForms";
import { Template } from "../data/templates/Template";
import { UI } from "../ui/UI";
import { adoptDocument, readDesigns } from "./adoptDocument";

type Row = Readonly<Record<string, unknown>>;

/**
 * Hands the documents that were begun while nobody was signed in to the user, if they are for the same company: after a
 * sign-out at once, after a session that ran out only to whoever says so. What was submitted then is sent now. Somebody who
 * was deleted and added again is asked, too.
 */
export async function claimDocuments(): Promise<void> {
  for (const form of Forms.records) if (form.begunAfter) form.set({ begunAfter: undefined });
  const begun = await unclaimed();
  const unsure = begun.filter(({ begunAfter }) => begunAfter !== "signOut");
  const isOwn = unsure.length === 0 || (await UI.confirm("Documents In Progress", question(unsure)));
  // Another tab may have asked, too.
  const designs = await readDesigns();
  const claimed = (await unclaimed())
    .filter((row) => isOwn || row.begunAfter === "signOut")
    .map((row) => adoptDocument(inOwnName(row, designs.templates), designs));
  const submitted = claimed.filter(({ id }) => submittedSignedOut.delete(id));
  if (!submitted.length) return;
  await withProgress(undefined, (report) => FormService.upload(submitted, report));
  UI.ghostMsg(`${counted(submitted.length, "document")} submitted.`);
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
  const news = { formulas: [], values, isEdit: true };
  const form = new ClosedForm({ ...contentOf(document), data }, template, "screen", () => true, news);
  return { ...row, begunAs: undefined, title: titleOf(form), data: form.data };
}

async function unclaimed(): Promise<Row[]> {
  const { data } = await formsStorage.read();
  const present = accountOf(deviceOwner.current);
  const { formerIds = [] } = Account.getUser() ?? {};
  return data.filter(({ begunAfter, heldFor }) => {
    const { userId, tenantId, partnerId } = accountOf(String(heldFor));
    const isSameCompany = tenantId === present.tenantId && partnerId === present.partnerId;
    return (begunAfter || formerIds.includes(userId)) && isSameCompany && userId !== present.userId;
  });
}

function question(rows: readonly Row[]): string {
  const titles = rows.map(({ title }) => String(title || "Without a title"));
  return html`Begun on this device, and not sent yet:<br>${titles}<br><br>Is this your work?`;
}
