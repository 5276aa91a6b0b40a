import type { Attachment, Form } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";

/** The attachments that a caller finds on a document: its own, and what its parents pass down. */
export function attachmentsOf(form: Form, access: FormAccess): Attachment[] {
  const own = form.attachments.map((attachment) => describeAttachment(attachment, form, access));
  const inherited = ancestorsOf(form, access).flatMap((parent) =>
    parent.attachments
      .filter((attachment) => attachment.passToChildren && !attachment.deletedAt)
      .map((attachment) => ({ ...describeAttachment(attachment, parent, access), readOnly: true })),
  );
  return [...own, ...inherited].filter((attachment) => isFor(attachment, access));
}

export function describeAttachment(attachment: Attachment, form: Form, access: FormAccess) {
  const isOwn = attachment.tenantId === access.caller.tenantId;
  return {
    ...attachment,
    formId: form.formId,
    partnerId: isOwn ? undefined : attachment.tenantId,
    readOnly: !isOwn || !access.may("edit", form) || access.isLockedByTag(form),
  };
}

function isFor(attachment: Pick<Attachment, "tenantId" | "passToPartners">, { caller }: FormAccess): boolean {
  return attachment.tenantId === caller.tenantId || attachment.passToPartners;
}

/** Every document that this one was made from, directly or not. */
export function ancestorsOf(form: Form, access: FormAccess): Form[] {
  const found = new Map([[form.formId, form]]);
  for (const each of found.values())
    for (const parentId of each.content.parentIds) {
      const parent = found.has(parentId) ? undefined : access.store.forms.get(parentId);
      if (parent && access.may("view", parent)) found.set(parentId, parent);
    }
  return [...found.values()].slice(1);
}
