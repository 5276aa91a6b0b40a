/*
 * Turns fields of a template into a grid of names and editable values, and reads the entered
 * values back. The setup finds a component for each field, loads the lists, creates rows with
 * their editors on a form page of its own, fills in defaults and only then publishes the grid. The
 * grid's source and the row map share the same keys, by which grid events find their row. The
 * values themselves live in the editors, not in the grid.
 */
import { observableRef, runInAction } from "mobx";
import type { DataEntry } from "../../base/entries/DataEntry";
import { firstOf } from "../../base/templates/findPageComponents";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import type { PageComponent } from "../../base/templates/PageComponent";
import { compareTexts } from "../../base/text/compareTexts";
import { isEmpty } from "../../base/values/isEmpty";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import { Form } from "../../data/documents/Form";
import type { Template } from "../../data/templates/Template";
import { inPortions } from "../../platform/inPortions";
import { type Component, createStored } from "../../ui/Component";
import type { BaseField } from "../../ui/fields/BaseField";
import { ComboBox } from "../../ui/fields/ComboBox";
import "../../ui/fields/views";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { type Property, PropertyGrid } from "../../ui/properties/PropertyGrid";
import { EditController } from "../../ui/screens";
import "../controls/pages/Page";
import { FormController } from "../runtime/FormController";
import { FormPages } from "../runtime/FormPages";
import { accessibleComponents, type ComponentTest } from "./accessibleComponents";
import { editorSettings, type ValueGridSwitches } from "./editorSettings";
import { type DefaultValue, ValueRow } from "./ValueRow";

interface ShownField {
  field: KeyMapRow;
  component: PageComponent;
}

/** Frees the editors from the template's restriction: it decides which rows there are, not which can be edited. */
const noRestriction = { keys: [], isBlacklist: true };

/**
 * Base of windows in which values for some of a template's fields are entered. The editors are fields of a form page:
 * a form controller of the window's own gives them their lists, and writes into a document that is kept nowhere.
 */
export abstract class DataValuesViewController<Taken, Result> extends EditController<Taken, Result> {
  /** There once the lists are loaded. */
  @observableRef accessor values: PropertyGrid | undefined;
  /** In the order of the fields. */
  rows: readonly ValueRow[] = [];
  /**
   * Filled while the rows receive their defaults, so a row can be looked up only after that. The
   * two ends of a range have separate entries.
   */
  readonly #rowsByKey = new Map<string, ValueRow>();
  readonly #forms = new FormController();
  /** What the rows have started with. */
  #before = "";

  override hasUnsaved(): boolean {
    // Input in a cell that is still open has to reach its editor before the values are compared.
    this.values?.grid.editing.complete();
    return this.#entered !== this.#before;
  }

  /** Builds the grid, under the mask. Fields whose component isn't accessible get no row. */
  protected async setup(
    template: Template,
    fields: readonly KeyMapRow[],
    options: ValueGridSwitches & {
      defaultValues?: readonly DefaultValue[];
      nameColumn: ColumnSettings<Property>;
    },
  ): Promise<void> {
    const keys = fields.map(({ key }) => key);
    const found = template.findPageComponents(
      template.pages,
      keys,
      this.getComponentsAccessibleFunction(template),
    );
    const shown = fields.flatMap((field) => {
      const component = firstOf(found.get(field.key));
      return component ? [{ field, component }] : [];
    });
    const rows: ValueRow[] = [];
    // Assigned while still empty, and filled in place: the clean-up goes through this.rows, so a
    // window closed halfway also destroys the editors made so far.
    this.rows = rows;
    await this.underMask(async () => {
      await loadDataViewLists(shown);
      // When the window was closed during loading, no page or editor is created that would have to
      // be destroyed again.
      if (this.ended.aborted) return;
      const page = this.#openPage(template);
      const add = (each: ShownField) => rows.push(...rowsOf(each, page, options));
      await inPortions(shown, add, this.ended);
      const start = (row: ValueRow) => {
        row.startWith(options.defaultValues ?? []);
        this.#rowsByKey.set(row.key, row);
      };
      await inPortions(rows, start, this.ended);
    });
    if (this.ended.aborted) return;
    // Taken after the defaults are in, so that they don't count as unsaved input.
    this.#before = this.#entered;
    runInAction(() => {
      this.values = this.#buildGrid(options);
    });
  }

  protected getComponentsAccessibleFunction({ accessRestriction }: Template): ComponentTest {
    const isAccessible = accessibleComponents(accessRestriction);
    // A component hidden by the template is refused even where the access restriction would let it
    // through.
    return (component, ...place) => !component.hidden && isAccessible(component, ...place);
  }

  /** Ends the edit that is going on. False when a value is refused: the user is taken there, and told why. */
  protected completeEdit(): boolean {
    const editing = this.values?.grid.editing;
    // Without a grid this is false too, so nothing can be confirmed before the setup is done.
    if (!editing?.completeFirst()) return false;
    // With nothing refused the result is true. Otherwise the edit that was just opened is
    // completed in its turn, and that outcome counts.
    return !editing.openRefused() || editing.completeFirst();
  }

  /** Closes the window with what was entered. */
  protected answerWith(result: Result): void {
    this.answer = result;
    this.end();
  }

  /** The entered values as a document holds them. */
  protected getFormData(): DataEntry[] {
    this.#forms.current?.values.flush();
    // Without a form the result is an empty list.
    return (this.#forms.form?.data ?? []).filter(({ v }) => !isEmpty(v)).map(({ k, v }) => ({ k, v }));
  }

  get #entered(): string {
    // A text lets the nested arrays be compared by content: a row holding 5 and an empty one give
    // [[5],[]].
    return JSON.stringify(this.rows.map(({ values }) => values));
  }

  #openPage(template: Template): Component {
    const document = new Form({ templateId: template.templateId, accessRestriction: noRestriction });
    const form = this.#forms.baseSetup("design", document, template);
    form.host = this;
    const pages = new FormPages(form, [{ xtype: "page" }]);
    // The order matters: the open edit is cancelled while its editor still exists, and the editors
    // go before the page and form they were created on.
    this.whenEnded(() => {
      this.values?.grid.editing.cancel();
      for (const { editor } of this.rows) editor.destroy();
      pages.destroy();
      this.#forms.release();
    });
    return pages.children[0];
  }

  #buildGrid(options: ValueGridSwitches & { nameColumn: ColumnSettings<Property> }): PropertyGrid {
    const named = this.rows.map((row) => ({
      row,
      displayName: row.displayName(options.showKeyInDisplayName),
    }));
    // Sorts the list for display only; this.rows keeps the order of the fields.
    named.sort((a, b) => compareTexts(a.displayName, b.displayName));
    const values = new PropertyGrid({
      isFilledIn: true,
      hideHeaders: !options.nameColumn.text,
      nameColumnConfig: { flex: 0, cellWrap: true, leastWidth: 130, ...options.nameColumn },
      valueColumnConfig: {
        cellWrap: true,
        minWidth: 240,
        emptyCellText: "...",
        // The source holds null for each key, so the cell has to ask the row's editor.
        value: ({ name }) => this.#rowOf(name).editor.value,
      },
    });
    values.setSource(
      Object.fromEntries(named.map(({ row }) => [row.key, null])),
      Object.fromEntries(
        named.map(({ row, displayName }) => [
          row.key,
          { displayName, editor: row.editor, renderer: () => row.render() },
        ]),
      ),
    );

    const { events, editing } = values.grid;
    for (const { editor } of this.rows) {
      if (editor instanceof ComboBox) editor.on("dataViewListValueUpdate", () => editing.completePick());
    }
    // Worked out at each start of an edit, since the other end may have changed in the meantime.
    events.on("beforeedit", ({ record }) => this.#limitRange(this.#rowOf(record.name)));
    // The editor is the only holder of the value, so an abandoned edit must be undone there.
    events.on("canceledit", ({ record }) => this.#rowOf(record.name).editor.reset());
    events.on("click", ({ record, column }) => {
      const editor = record && column?.id === "value" ? this.#rowOf(record.name).editor : undefined;
      if (editor?.type !== "checkbox") return true;
      // The click itself flips the box, so no edit has to be opened for it.
      editor.setValue(!editor.value);
      return false;
    });
    return values;
  }

  #limitRange(row: ValueRow): void {
    // Both ends of a range share one field object, and other rows find no partner. If "from" holds
    // 3 May, opening "to" sets its minValue to 3 May.
    const otherEnd = this.rows.find((other) => other.field === row.field && other !== row);
    if (otherEnd) row.limitBy(otherEnd);
  }

  #rowOf(key: string): ValueRow {
    const row = this.#rowsByKey.get(key);
    if (!row) throw new Error(`There is no row "${key}".`);
    return row;
  }
}

function rowsOf({ field, component }: ShownField, page: Component, switches: ValueGridSwitches): ValueRow[] {
  const { xtype, ...settings } = editorSettings(field, component, switches);
  const isRange = switches.rangeInputForDateTimeField && ["date", "time"].includes(field.type);
  // With the range switch on, a date field "due" gives the rows "due-From" and "due-To"; otherwise
  // there is one row without a side, whose key is just "due".
  const sides = isRange ? (["from", "to"] as const) : [undefined];
  return sides.map(
    (side) => new ValueRow(field, component, createStored(xtype, settings, page) as BaseField, side),
  );
}

/** A look-up has no list of its own: it needs only to know its data view. */
async function loadDataViewLists(shown: readonly ShownField[]): Promise<void> {
  const users = shown.filter(({ field }) => field.listReference?.type === "dataview");
  if (!users.length) return;
  // The flag on a column's editor takes precedence over the component's own. Look-ups and fields
  // without a list id add nothing here.
  const listIds = users.flatMap(({ field, component }) =>
    (component.editor?.isLookup ?? component.isLookup) ? [] : (field.listReference?.listId ?? []),
  );
  try {
    // Needed even when listIds is empty, because look-ups depend on it as well.
    await DataViewLists.getAvailableLists();
    // Fields may share a list: the ids 7, 7 and 9 are requested as 7 and 9.
    await DataViewLists.loadLists([...new Set(listIds)]);
  } catch {
    // The editors work without their lists.
  }
}
