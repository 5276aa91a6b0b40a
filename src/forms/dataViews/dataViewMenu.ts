import { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { MenuEntries } from "../../ui/menus/MenuEntry";
import type { AnyController } from "../../ui/screens";

/** The menu of the data views that apply to some documents. Each opens over the screen, for these documents. */
export function dataViewMenu(forms: readonly AbstractForm[], screen: AnyController): MenuEntries {
  return async () => {
    const templateIds = [...new Set(forms.flatMap(({ templateId }) => templateId ?? []))];
    const formIds = forms.flatMap(({ formId }) => formId ?? []);
    const dataViews = await DataViewInfo.findFor({ templateIds });
    if (dataViews.length === 0) return [{ text: "(none)", disabled: true }];
    return dataViews.map((dataView) => {
      const title = dataView.name ?? "";
      const run = () =>
        dataView.customViewBaseUrl
          ? screen.open("vexo-dataview-custom", { dataView, formIds })
          : screen.open("vexo-dataview-grid", { title, dataView, formIds });
      return { text: title, run };
    });
  };
}
