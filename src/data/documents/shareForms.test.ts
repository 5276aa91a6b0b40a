/*
 * Runs the sharing calls of FormService against the server that connectToServer starts, and checks
 * both the server's answers and what the document notes of them. The tests share one document and
 * one partner, picked before they start, and run in order: each ends the link it made, so the next
 * finds the document free.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { FormsRemote } from "../remoteForms/FormsRemote";
import { TemplateService } from "../templates/TemplateService";
import { connectToServer } from "../testing/connectToServer";
import type { AbstractForm } from "./AbstractForm";
import { FormService } from "./FormService";

let server: Awaited<ReturnType<typeof connectToServer>>;
let form: AbstractForm;
let tenantId: string;

beforeAll(async () => {
  server = await connectToServer();
  await FormsRemote.load();
  // The first document that is in no exchange, may be shared and has a template with a partner to
  // sync with is taken.
  for (const each of FormsRemote.records.filter(({ sync, permissible }) => !sync && permissible)) {
    const [partner] = await TemplateService.getSyncTargets(each.templateId ?? "");
    if (!partner) continue;
    form = each;
    tenantId = partner.tenantId;
    break;
  }
});
afterAll(() => server.end());

test("a document is shared with partners, and no longer", async () => {
  const { formId = "" } = form;
  expect(await FormService.getSharePartners([])).toBeUndefined();
  expect(await FormService.getSharePartners([formId])).toHaveProperty(formId);
  form.load({ chatChannels: ["amongColleagues"] });
  await FormService.shareToPartner(form, tenantId, false);
  // Sharing again with the same partner replaces its entry: one partner remains, with locked now
  // true.
  await FormService.shareToPartner(form, tenantId, true);
  expect(form).toMatchObject({ partners: [{ tenantId, locked: true }], chatChannels: [] });
  await FormService.unsharePartner(form, tenantId);
  expect(form.partners).toEqual([]);
});

test("a document goes to its partner, and the exchange ends", async () => {
  form.load({ chatChannels: ["withAnother"] });
  // The name serves only if the answer brings no sync; canSendToPartner can come only from the
  // answer.
  await FormService.sync(form, tenantId, "Lotus");
  expect(form.sync).toMatchObject({ clientId: tenantId, locked: true, canSendToPartner: true });
  expect(form.chatChannels).toEqual([]);
  await FormService.sync(form, false);
  expect(form.sync).toBeNull();
});

test("of many documents, each says how its sharing ended", async () => {
  const { formId = "" } = form;
  const rows = [
    { formId, targetTenantId: tenantId },
    { formId: "unknown", targetTenantId: false as const },
  ];
  const reports: unknown[] = [];
  // The session has ended on the way, and goes on.
  await server.client.order({ path: "form/*/sync/*", status: 401 });
  const { shared, failed } = await FormService.batchShare(rows, (report) => reports.push(report));
  expect([shared, failed]).toMatchObject([
    [rows[0]],
    [{ ...rows[1], answer: { response: { status: 404 } } }],
  ]);
  // Both "+" come before the requests, and the repeat after the 401 adds no report.
  expect(reports).toEqual(["+", "+", "-", "-"]);
});
