/*
 * Calls the menu's loader twice with the search for data views replaced: the first answer holds a
 * grid view and a view with its own page, the second none. The screen is a bare object with a
 * mocked open, so the test sees which view would open and with what inputs.
 */
import { afterEach, expect, test, vi } from "vitest";
import { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import { Form } from "../../data/documents/Form";
import type { MenuItem } from "../../ui/menus/MenuEntry";
import type { AnyController } from "../../ui/screens";
import { dataViewMenu } from "./dataViewMenu";

afterEach(() => void vi.restoreAllMocks());

/**
 * Two documents share t1, so the search gets two template ids while the opened view gets three
 * form ids.
 */
const forms = [
  new Form({ formId: "f1", templateId: "t1" }),
  new Form({ formId: "f2", templateId: "t2" }),
  new Form({ formId: "f3", templateId: "t1" }),
];

test("each data view of the documents' templates opens for all these documents", async () => {
  const dataView = new DataViewInfo({ dataViewId: "v", name: "Findings" });
  const page = new DataViewInfo({ dataViewId: "p", customViewBaseUrl: "https://pages.example" });
  const findFor = vi
    .spyOn(DataViewInfo, "findFor")
    .mockResolvedValueOnce([dataView, page])
    .mockResolvedValue([]);
  const open = vi.fn();
  const entries = dataViewMenu(forms, { open } as unknown as AnyController) as () => Promise<MenuItem[]>;

  const [entry, pageEntry] = await entries();
  expect(findFor).toHaveBeenCalledWith({ templateIds: ["t1", "t2"] });
  entry.run?.();
  // The formQuery left undefined by the menu needs no mention, since this matcher ignores
  // undefined members.
  const inputs = { title: "Findings", dataView, formIds: ["f1", "f2", "f3"] };
  expect(open).toHaveBeenCalledWith("vexo-dataview-grid", inputs);
  pageEntry.run?.();
  expect(open).toHaveBeenLastCalledWith("vexo-dataview-custom", { dataView: page, formIds: inputs.formIds });
  expect(await entries()).toEqual([{ text: "(none)", disabled: true }]);
});
