import { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { MenuEntries } from "../../ui/menus/MenuEntry";
import type { AnyController } from "../../ui/screens";

/**
 * The menu of the data views that apply to some documents. Each opens over the screen, for these documents.
 * @param formQuery the search whose documents are meant where none are given
 */
export function dataViewMenu(
  forms: readonly AbstractForm[],
  screen: AnyController,
  formQuery?: object,
): MenuEntries {
  return async () => {
    const templateIds = [...new Set(forms.flatMap(({ templateId }) => templateId ?? []))];
    const source = { formIds: forms.flatMap(({ formId }) => formId ?? []), formQuery };
    const dataViews = await DataViewInfo.findFor({ templateIds });
    if (dataViews.length === 0) return [{ text: "(none)", disabled: true }];
    return dataViews.map((dataView) => {
      const title = dataView.name ?? "";
      const run = () =>
        dataView.customViewBaseUrl
          ? screen.open("vexo-dataview-custom", { dataView, ...source })
          : screen.open("vexo-dataview-grid", { title, dataView, ...source });
      return { text: title, run };
    });
  };
}
