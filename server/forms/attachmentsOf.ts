import type { Attachment, Form } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";

/** The attachments that a caller finds on a document: its own, and what its parents pass down. */
export function attachmentsOf(form: Form, access: FormAccess): Attachment[] {
  const own = visibleIn(form, access).map((attachment) => describeAttachment(attachment, form, access));
  const { forms } = access.store;
  const inherited = forms
    .ancestorsWithAttachments(form.formId, access.caller.tenantId)
    .flatMap((parentId) => {
      const parent = forms.get(parentId);
      if (!parent || !access.may("view", parent)) return [];
      return visibleIn(parent, access)
        .filter((attachment) => attachment.passToChildren && !attachment.deletedAt)
        .map((attachment) => ({ ...describeAttachment(attachment, parent, access), readOnly: true }));
    });
  return [...own, ...inherited];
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
