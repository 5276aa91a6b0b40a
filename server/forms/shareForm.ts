import { Refusal } from "../base/Refusal.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { companiesOf } from "../store/FormTable.ts";
import { copyWith } from "../store/LongMembers.ts";
import type { Store } from "../store/openStore.ts";
import { companyWhere, type FormAccess } from "./FormAccess.ts";
import type { FormWriter } from "./FormWriter.ts";
import { takeBackNews } from "./notify.ts";
import { comesToLight, filledKeys, sightsOfGiver } from "./Sight.ts";

/**
 * Stores the changes with which a partner gets a document, or gets it again. Nobody hands out more than he sees himself,
 * and for a new partner the document's history begins here, as do the talks about it.
 */
export function shareForm(writer: FormWriter, form: Form, partnerId: string, given: Partial<Form>): Form {
  const { access } = writer;
  const { tenantId, userId } = access.caller;
  const givenBy = tenantId === form.tenantId ? userId : form.link?.givenBy;
  const changes = given.link ? { ...given, link: { ...given.link, givenBy } } : given;
  if (companiesOf(form).includes(partnerId)) return changeAccess(writer, form, changes);
  mustSeeAll(access, form, { ...form, ...changes }, partnerId);
  const sharedFrom = { ...form.sharedFrom, [partnerId]: writer.nextTime(form.formId) };
  return writer.change(form, { ...changes, sharedFrom });
}

/** Ends a request from a list that doesn't know yet which partner the document is exchanged with. */
export function mustNotTakeFromPartner({ tenants }: Store, { link }: Form, partnerId: string): void {
  if (!link || link.partnerId === partnerId) return;
  const name = tenants.get(link.partnerId)?.name;
  throw new Refusal(409, `This document is shared with ${name} by now. Remove this partner first.`);
}

/** Stores who has a document from now on. Whoever may no longer edit it, and has it open, doesn't keep it from others. */
export function changeAccess(writer: FormWriter, form: Form, changes: Partial<Form>): Form {
  const mayEdit = companyWhere(writer.access.store, form.lockedBy ?? "", "edit", { ...form, ...changes });
  const changed = writer.change(form, mayEdit ? changes : { ...changes, lockedBy: undefined });
  takeBackNews(writer.access.store, changed);
  return changed;
}

/**
 * A document's content with the tags that it keeps when a company sends it to another one. Some are cleared when it comes
 * from elsewhere: for the sender's own that is when it comes back, but for those that would lock it for the receiver.
 */
export function contentSentOn(
  { tags }: Pick<Store, "tags">,
  { content }: Form,
  senderId: string,
): FormContent {
  const kept = content.tags.filter((tagId) => {
    const tag = tags.get(tagId);
    return !tag?.clearOnSync || (tag.tenantId === senderId && !tag.syncInject && !tag.lockForm);
  });
  // A long one that stays the same isn't stored anew.
  return kept.length < content.tags.length ? copyWith(content, { tags: kept }) : content;
}

export function sharesWithout({ shares }: Form, tenantId: string): Form["shares"] {
  return shares.filter((share) => share.tenantId !== tenantId);
}

/** Ends a request that would show a partner what the caller can't see. */
function mustSeeAll(access: FormAccess, form: Form, { content, attachments }: Form, partnerId: string): void {
  const sights = sightsOfGiver(access, partnerId, content, form.content);
  const passedOn = attachments.filter(({ passToPartners }) => passToPartners);
  if (
    filledKeys(content).some((key) => comesToLight(sights, key, key)) ||
    sights.some(([hidden, hiddenThere]) =>
      passedOn.some((each) => hidden.coversAttachment(each) && !hiddenThere.coversAttachment(each)),
    )
  )
    throw new Refusal(403, "Parts of this document are hidden from you.");
}
