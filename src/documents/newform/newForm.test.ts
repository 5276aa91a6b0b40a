/*
 * Tests the three controllers behind the dialogs for new documents, without rendering them. They
 * share the templates loaded below, and the test of refreshed templates removes some of these for
 * good, so the order of the tests matters. Network calls and messages are replaced by spies. The
 * picker tests build their controllers through pickRows, while the prefill test works beside an
 * open test form.
 */
import { runInAction } from "mobx";
import { expect, test, vi } from "vitest";
import { ResourceService } from "../../data/resources/ResourceService";
import { Template } from "../../data/templates/Template";
import { TemplateService } from "../../data/templates/TemplateService";
import { Templates } from "../../data/templates/Templates";
import { openTestForm } from "../../forms/runtime/testing/openTestForm";
import type { BaseField } from "../../ui/fields/BaseField";
import { UI } from "../../ui/UI";
import { NewFormController } from "./NewFormController";
import { PrefillEditorController } from "./PrefillEditorController";
import { RowPickerController } from "./RowPickerController";

// The hidden template must not turn up in any search, not even the empty one.
Templates.loadData([
  { id: "1", templateId: "abc1", name: "Contrôle", group: "Quality", syncSettings: [{ permissible: true }] },
  { id: "2", templateId: "xyz2", name: "Visit", defaultData: ["B", "A"].map((name) => ({ name, data: [] })) },
  { id: "3", templateId: "old3", name: "Withdrawn", hidden: true },
]);
const forms = [{ formId: "f1" }, { formId: "f2" }];
/**
 * Each action is a bit of the sum. The 16 matches none of the actions that the model offers, so
 * just 1 and 2 remain.
 */
const target = { templateId: "abc1", name: "Check", groupName: "Quality", mergeAction: 1 + 2 + 16 };

// Case, accents and outer blanks don't matter, and the group counts too. The template id "abc1" is
// found by "abc" but not yet by "ab".
test.each([
  ["CONTROLE", ["Contrôle"]],
  ["ôle ", ["Contrôle"]],
  ["quality", ["Contrôle"]],
  ["ab", []],
  ["abc", ["Contrôle"]],
  ["", ["Visit", "Contrôle"]],
])("the search for '%s' finds %j, and chooses an only row", (term, names) => {
  const dialog = new NewFormController({});
  dialog.search(term);
  expect(dialog.grid.rows.records.map(({ name }) => name)).toEqual(names);
  expect(dialog.model.selected?.name).toBe(names.length === 1 ? names[0] : undefined);
});

test("nothing is created before action, output and partners are chosen", async () => {
  const partners = [
    { tenantId: "p2", name: "Nordvik" },
    { tenantId: "p1", clientId: "p1", name: "Lotus" },
  ];
  vi.spyOn(TemplateService, "getSyncTargets").mockResolvedValue(partners);
  const dialog = new NewFormController({ forms, templateMergeTargets: () => [target] });
  const { model } = dialog;
  // With two actions and two outputs open, nothing is preset and there is no choice yet.
  expect([model.mergeActions.map(({ v }) => v), model.mergeOutputs.length, model.choice]).toEqual([
    [1, 2],
    2,
    undefined,
  ]);
  // Output 1 makes one document for each source, hence isBatchCreate below.
  runInAction(() => Object.assign(model, { mergeAction: 2, mergeOutput: 1 }));
  expect(model.choice).toMatchObject({ action: 2, isBatchCreate: true, syncTo: [] });

  await dialog.showPartners();
  // Action and output are still set; what is missing now is a partner.
  expect(model.choice).toBeUndefined();
  runInAction(() => Object.assign(model.partners, { ticked: ["p2", "p1"] }));
  // The chosen partners are sorted by name, so the first is p1 although p2 was ticked first.
  // Removing it keeps the other tick and offers p1 again.
  model.partners.remove(model.partners.chosen[0]);
  expect([model.choice?.syncTo, model.partners.offered.map(({ id }) => id)]).toEqual([["p2"], ["p1"]]);

  // Drops the source documents, the partners and the given target; the list now comes from the
  // templates.
  dialog.clearSelected();
  dialog.search("Visit");
  // The search leaves one row, which selects itself. Its two sets of default data come sorted, and
  // one has to be picked before there is a choice.
  expect([model.templateDefaults, model.choice]).toEqual([[{ t: "A" }, { t: "B" }], undefined]);
  runInAction(() => Object.assign(model, { defaultDataSetName: "A" }));
  expect(model.choice).toMatchObject({ forms: [], syncTo: [], action: undefined, defaultDataSetName: "A" });
});

test("refreshed templates are offered, those that have gone are not, and the user's choice stays", async () => {
  const dialog = new NewFormController({});
  // Opened first, since the rows of closed groups would be missing from the records.
  dialog.grid.rows.openGroups(() => true);
  dialog.selection.select(dialog.grid.rows.records.filter(({ name }) => name === "Visit"));
  runInAction(() => Object.assign(dialog.model, { defaultDataSetName: "A" }));
  // Stands in for the server: one template goes and another comes while "Visit" stays.
  const sync = vi.spyOn(ResourceService, "syncTemplates").mockImplementation(async () => {
    Templates.remove(Templates.findBy("templateId", "abc1")!);
    Templates.add(new Template({ templateId: "new4", name: "Survey" }));
  });
  await dialog.refreshTemplates();
  expect(dialog.grid.rows.records.map(({ name }) => name).sort()).toEqual(["Survey", "Visit"]);
  // The listing cleared the selection in between, so this shows that both the target and its
  // default data were restored.
  expect(dialog.model.choice).toMatchObject({ target: { templateId: "xyz2" }, defaultDataSetName: "A" });

  sync.mockImplementation(async () => void Templates.remove(Templates.findBy("templateId", "xyz2")!));
  await dialog.refreshTemplates();
  // The chosen template itself is gone now, and the only one left is selected in its place.
  expect(dialog.model.selected?.name).toBe("Survey");
});

test("prefilled values go into a document of their own, and the open one goes on afterwards", async () => {
  const fields = [
    { xtype: "numberfield", key: "amount", keyName: "Amount", readOnly: true },
    { xtype: "datefield", key: "due", keyName: "Due" },
    { xtype: "textfield", key: "note", keyName: "Note" },
    { xtype: "textfield", key: "secret", keyName: "Secret", hidden: true },
  ];
  const { template, document, form, find } = openTestForm(fields, {
    template: { calculations: [{ formula: "{amount} * 2", display: "{note}" }] },
  });
  // All four fields are asked for, but the hidden one isn't offered. The read-only amount is, and
  // can be filled.
  const prefill = new PrefillEditorController({
    template,
    prefillFields: fields.map(({ key }) => ({ targetKey: key })),
  });
  // The constructor doesn't wait for its setup, so the rows can't be used before this.
  await vi.waitUntil(() => prefill.values);
  expect(prefill.values?.properties.records.map(({ displayName }) => displayName)).toEqual([
    "Amount (amount)",
    "Due (due)",
    "Note (note)",
  ]);
  prefill.rows[0].editor.enterText("7");
  // Typed text is taken over as a value only by the flush; it arrives as the number 7.
  prefill.rows[0].editor.flush();
  prefill.rows[1].editor.setValue(new Date(2026, 2, 1));
  await prefill.confirm();
  // There is no entry for the note: the form's calculation doesn't add its result to the prefilled
  // values.
  expect(prefill.answer).toEqual([
    { k: "amount", v: 7 },
    { k: "due", v: "2026-03-01" },
  ]);
  expect(document.getValue("amount")).toBeNull();

  // The user declines to discard, so an editor with entries must stay open.
  const confirmDiscard = vi.spyOn(UI, "confirmDiscard").mockResolvedValue(false);
  const untouched = new PrefillEditorController({ template, prefillFields: [{ targetKey: "due" }] });
  const typed = new PrefillEditorController({ template, prefillFields: [{ targetKey: "due" }] });
  await vi.waitUntil(() => untouched.values && typed.values);
  typed.rows[0].editor.setValue(new Date(2026, 2, 1));
  await Promise.all([untouched.close(), typed.close()]);
  // Only the editor with an entry asks, which makes one call for two closings.
  expect([untouched.hidden, typed.hidden, confirmDiscard.mock.calls.length]).toEqual([true, false, 1]);
  // Still open after the refusal, so it is ended by hand.
  typed.end();

  find<BaseField>("amount").setValue(4);
  form.values.flush();
  // The open form still calculates: 4 * 2.
  expect(String(document.getValue("note"))).toBe("8");
});

function pickRows(records: RowPickerController["inputs"]["records"], pluckKey = "tbl", types: string[] = []) {
  const keyMap = types.map((type, index) => ({ key: `tbl.c${index}`, name: `C${index}`, type }));
  // Each key is mapped to itself, because the picker only checks that a key is mapped.
  const fieldMappings = Object.fromEntries(keyMap.map(({ key }) => [key, key]));
  return new RowPickerController({
    records,
    pluckKey,
    fieldMappings,
    template: new Template({ keyMap } as never),
  });
}

test.each([
  ["tbl", [{ a: 1 }, { a: 2 }, undefined, { a: 3 }], [1, 2, 4], ["tbl.0.", "tbl.1.", "tbl.3."]],
  ["a.b", [{ b: [undefined, { c: 1 }] }, { x: 1 }, { b: [{ c: 2 }] }], [2, 1], ["a.0.b.1.", "a.2.b.0."]],
])("the rows of %s keep their numbers", async (pluckKey, records, numbers, keyPaths) => {
  const picker = pickRows(records, pluckKey);
  // Nothing was ticked here: the picker starts with all rows ticked, so the answer holds every
  // path.
  await picker.confirm();
  expect([picker.grid.rows.records.map(({ number }) => number), picker.answer]).toEqual([numbers, keyPaths]);
});

test("rows are offered with the names of what was chosen in lists", () => {
  // The first cell has a display name beside its value "10" and shows that; the second has none
  // and shows the value itself.
  const picker = pickRows([{ c0: "10", "c0-display": "Cotton" }, { c0: "own" }], "tbl", ["string"]);
  const column = picker.grid.columns.find("tbl.c0");
  expect(picker.grid.rows.records.map((row) => column?.value?.(row))).toEqual(["Cotton", "own"]);
});

test("eleven mapped columns are shown, and a hundred rows can be picked", async () => {
  const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  const types = ["file", ...Array<string>(15).fill("string")];
  const row = Object.fromEntries(types.map((_, index) => [`c${index}`, "x"]));
  // All 101 rows share one object, which does no harm as the picker tells them apart by their key
  // path.
  const picker = pickRows(Array(101).fill(row), "tbl", types);
  // The file column drops out, which leaves 15 mapped ones. Eleven of them are shown beside the
  // ticks and the number; the key path is hidden but counts among all columns.
  expect([picker.grid.columns.shown.length, picker.grid.columns.every.length]).toEqual([2 + 11, 3 + 15]);
  await picker.confirm();
  expect(ghost).toHaveBeenCalledWith("101 records are selected, exceeding the limit of 100");
  // Takes one tick away, and 100 rows are within the limit. This works because the refused confirm
  // left the picker open.
  picker.selection.toggle(picker.grid.rows.records[0]);
  await picker.confirm();
  expect(picker.answer).toHaveLength(100);
});
