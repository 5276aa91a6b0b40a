import { reportFailure } from "../../base/events/reportFailure";
import { RequestError } from "../../base/transfer/http";
import type { ReportProgress } from "../../core/requests/Queue";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { FormIO } from "../remoteForms/FormIO";
import type { AbstractForm, FormSync, SharePartner } from "./AbstractForm";
import { formPath } from "./formPath";
import { takeOver } from "./takeOver";

type TenantId = string | number;

/** Which partner gets a document; false for none any more. */
export interface ShareRow {
  formId: string;
  targetTenantId?: TenantId | null | false;
}

/** A row with what the server answered for it, or how the request failed. */
export interface ShareOutcome extends ShareRow {
  answer: unknown;
}

/** The talks that go on about a document with those who have it now. */
type Talks = Partial<Pick<AbstractForm, "chatChannels">>;

/** Exchanges many documents with partners at once. Those held back by a cancel are neither shared nor failed. */
export async function shareForms(
  rows: readonly ShareRow[],
  progress?: ReportProgress,
  isCancelled?: () => boolean,
): Promise<{ shared: ShareOutcome[]; failed: ShareOutcome[] }> {
  await Account.ensureLogin();
  for (const _ of rows) progress?.("+");
  const outcomes = await Request.batch(
    rows.map((row) => ({ ...syncRequest(row), mayBeEmpty: true, isHeldBack: isCancelled })),
    () => progress?.("-"),
  );
  const shared: ShareOutcome[] = [];
  const failed: ShareOutcome[] = [];
  for (const [index, outcome] of outcomes.entries()) {
    const { formId, targetTenantId } = rows[index];
    const row = { formId, targetTenantId };
    if (outcome.status === "fulfilled") shared.push({ ...row, answer: outcome.value });
    else if (outcome.reason || !isCancelled?.()) failed.push({ ...row, answer: outcome.reason });
  }
  return { shared, failed };
}

/**
 * Hands a document to the partner that it is exchanged with: without an id back to the other side. False ends the
 * exchange with the partner that is known here: colleagues may have given the document to another one since.
 */
export async function syncForm(
  form: AbstractForm,
  partnerId?: TenantId | null | false,
  name = "",
): Promise<void> {
  await Account.ensureLogin();
  const { method, url } = syncRequest({ formId: form.formId ?? "", targetTenantId: partnerId });
  const options = { url, mayBeEmpty: true };
  try {
    const answer = await (method === "PUT"
      ? Request.put(options)
      : Request.delete({ ...options, params: { tenantId: form.sync?.clientId } }));
    noteLink(form, { partnerId, name, answer });
  } catch (error) {
    await noteConflict(form, error);
    throw error;
  }
}

/** When a colleague has shared the document meanwhile, it says with whom: that partner has to be removed first. */
export async function noteConflict(form: AbstractForm, failure: unknown): Promise<void> {
  if (!(failure instanceof RequestError) || failure.status !== 409) return;
  const present = await FormIO.load(form.formId ?? "").catch(reportFailure);
  if (present) noteRights(form, present, present.sync ?? null);
}

/** Notes on a document that it was handed to a partner or taken back. What the server says of it goes first. */
export function noteLink(
  form: AbstractForm,
  { partnerId, name, answer }: { partnerId?: TenantId | null | false; name: string; answer: unknown },
): void {
  const present: Partial<FormIO> = answer ?? {};
  const link = present.sync ?? {
    ...(form.sync ?? { clientId: String(partnerId ?? ""), name }),
    locked: true,
  };
  noteRights(form, present, partnerId === false ? null : link);
}

/**
 * With a document go the rights to change it and to say who else may see it. Taken back, it is free. What was said to the
 * last partner isn't for the next one.
 */
function noteRights(form: AbstractForm, present: Partial<FormIO>, sync: FormSync | null): void {
  const { editable = form.editable, chatChannels = form.chatChannels, permissible, lockedBy } = present;
  takeOver(form, { sync, editable, chatChannels });
  if (form instanceof FormIO && permissible !== undefined)
    form.load({ permissible, lockedBy: lockedBy ?? null });
}

/** Shares a document with one of several partners. */
export async function shareToPartner(
  form: AbstractForm,
  tenantId: TenantId,
  locked?: boolean,
): Promise<void> {
  await Account.ensureLogin();
  const jsonData = { tenantId, locked };
  const { chatChannels = form.chatChannels, ...answer } = await Request.post<SharePartner & Talks>({
    url: sharePath(form),
    jsonData,
  });
  const partners = form.partners.map((partner) =>
    isTenant(partner, answer.tenantId) ? { ...partner, ...answer } : partner,
  );
  if (!form.getPartnerTenant(answer.tenantId)) partners.push(answer);
  takeOver(form, { partners, chatChannels });
}

export async function unsharePartner(form: AbstractForm, tenantId: TenantId): Promise<void> {
  await Account.ensureLogin();
  const url = `${sharePath(form)}/${encodeURIComponent(tenantId)}`;
  const { chatChannels = form.chatChannels } = await Request.delete<Talks>(url);
  const partners = form.partners.filter((partner) => !isTenant(partner, tenantId));
  takeOver(form, { partners, chatChannels });
}

/** The partners that each document could be shared with, by its id. */
export async function getSharePartners(
  formIds: readonly string[] = [],
): Promise<Record<string, SharePartner[]> | undefined> {
  if (!formIds.length) return undefined;
  await Account.ensureLogin();
  return Request.post({ url: "forms/share/partners", jsonData: { formIds } });
}

function syncRequest({ formId, targetTenantId }: ShareRow): { method: "PUT" | "DELETE"; url: string } {
  if (targetTenantId === false) return { method: "DELETE", url: formPath(formId, "sync", "") };
  return { method: "PUT", url: formPath(formId, "sync", targetTenantId ?? "") };
}

function sharePath({ formId = "" }: AbstractForm): string {
  return `forms/${encodeURIComponent(formId)}/share`;
}

function isTenant(partner: SharePartner, tenantId: TenantId): boolean {
  return String(partner.tenantId) === String(tenantId);
}
