import { Collection } from "../../base/records/Collection";
import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { keyOfValue } from "../../base/templates/convertedKeys";
import { labelOf } from "../../base/templates/fieldName";
import { fieldOf } from "../../base/templates/fieldOf";
import type { PageComponent } from "../../base/templates/PageComponent";
import { componentsByKey } from "../../base/templates/walkPages";
import { plainText } from "../../base/text/plainText";
import { keyChoices } from "../../data/templates/keyChoices";
import type { Template } from "../../data/templates/Template";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { componentCatalog } from "../catalog/componentCatalog";

export class FieldRow extends record({ dataKey: text(""), description: text(""), label: text("") }) {}

/** The fields of a template, to look their names up in. */
export function fieldList(
  template: Template,
  title: string,
  { dragsRows = false } = {},
): RecordGrid<FieldRow> {
  const source = new Collection(FieldRow);
  source.loadData(
    fieldChoices(template).map(({ key, description, label }) => ({ dataKey: key, description, label })),
  );
  return new RecordGrid<FieldRow>({
    source,
    dragsRows,
    hideableColumns: false,
    trackOver: true,
    emptyText: "No fields",
    searchIn: ({ description, label }) => [description, label],
    rowClass: () => (dragsRows ? "draggable" : undefined),
    columns: [
      { dataIndex: "description", text: title, flex: 1, sortable: false, resizable: false },
      { dataIndex: "label", text: "Label", flex: 1, sortable: false, resizable: false },
    ],
  });
}

/** The fields of a template, each with what tells it from the others on the form: "Supplier-display". */
export function fieldChoices({ keyMap, pages }: Template) {
  const components = componentsByKey(pages);
  return keyChoices(keyMap).map((choice) => {
    const key = keyOfValue(choice.key);
    const field = fieldOf(key, components);
    const component = components.get(field);
    const shown = component && shownTitle(component);
    const label = shown ? shown + key.slice(field.length) : "";
    /** For lists to choose from, where nobody has to type what they see. */
    const labelled = choice.name || !label ? choice.description : `${label} (${choice.key})`;
    return { ...choice, label, labelled };
  });
}

/** What the form shows beside a component, or else what kind of component it is. */
export function shownTitle(component: PageComponent): string | undefined {
  return labelOf(component) || plainText(component.caption) || componentCatalog.get(component.xtype)?.text;
}
