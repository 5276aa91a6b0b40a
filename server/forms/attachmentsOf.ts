import type { Attachment, Form } from "../records/Form.ts";
import type { FormAccess } from "./FormAccess.ts";

type Owner = Pick<Form, "content" | "attachments"> & Partial<Form>;

/** The attachments that a caller finds on a document: its own, and what its parents pass down. */
export function attachmentsOf(form: Form, access: FormAccess): Attachment[] {
  const own = visibleIn(form, access).map((attachment) => describeAttachment(attachment, form, access));
  return [...own, ...passedDownTo(form, access)];
}

/** What a document's results count: the same as on the screen, but for what is hidden from the caller in it. */
export function countedIn(form: Owner, access: FormAccess): Attachment[] {
  return [...form.attachments, ...passedDownTo(form, access)];
}

/** What a caller finds attached to the documents that this one stands below, also before it is stored. */
export function passedDownTo(
  { formId, content }: Pick<Owner, "formId" | "content">,
  access: FormAccess,
): Attachment[] {
  const { forms } = access.store;
  return forms.ancestorsWithAttachments(content.parentIds, access.caller.tenantId).flatMap((parentId) => {
    const parent = parentId === formId ? undefined : forms.get(parentId);
    if (!parent || !access.may("view", parent)) return [];
    return visibleIn(parent, access)
      .filter((attachment) => attachment.passToChildren && !attachment.deletedAt)
      .map((attachment) => ({ ...describeAttachment(attachment, parent, access), readOnly: true }));
  });
}

export function describeAttachment(attachment: Attachment, form: Form, access: FormAccess) {
  const isOwn = attachment.tenantId === access.caller.tenantId;
  return {
    ...attachment,
    formId: form.formId,
    partnerId: isOwn ? undefined : attachment.tenantId,
    readOnly: !isOwn || !access.isEditable(form),
  };
}

/**
 * A document's own attachments, without those that another company keeps to itself or has deleted, and those of hidden
 * fields. Only the company whose template it is can choose: what its partners attach is for that company, too.
 */
export function visibleIn(form: Form, access: FormAccess): Attachment[] {
  const hidden = access.restrictionOf(form);
  const own = access.caller.tenantId;
  const isDesigner = access.store.templates.get(form.content.templateId)?.tenantId === own;
  return form.attachments.filter((attachment) => {
    const { tenantId, passToPartners, deletedAt } = attachment;
    const isMeant = tenantId === own || (!deletedAt && (isDesigner || passToPartners));
    return isMeant && !hidden.coversAttachment(attachment);
  });
}
