import { RowSet } from "../../base/calculation/RowSet";
import { isInMoreRows, keyInRow, outerRow } from "../../base/calculation/rowsOfKeys";
import { Sources } from "../../base/calculation/Sources";
import { html } from "../../base/text/html";
import { removeKeyIndices, transferKey } from "../../base/text/strings";
import type { Component } from "../../ui/Component";
import { UI } from "../../ui/UI";
import { showsFile, takesValue } from "../controls/kinds";
import { MeasurementTable } from "../controls/measurements/MeasurementTable";
import { Repeatable } from "../controls/rows/Repeatable";
import { addMissingRows, type Row } from "./FieldFinder";
import { readItem } from "./lists/storedItems";
import type { OpenForm } from "./OpenForm";

/** Shows one key's data again at other places of the form. */
export class Repeaters extends Sources {
  readonly #targets = new Map<string, string[]>();

  constructor(readonly form: OpenForm) {
    super(form.template.repeaters);
    for (const { from, to } of form.template.repeaters)
      this.#targets.set(from, [...(this.#targets.get(from) ?? []), ...to]);
  }

  /** Shows a written value at the key's targets. */
  show(dataKey: string, value: unknown): void {
    if (this.#targets.size === 0) return;
    for (const target of this.targetsOf(dataKey)) this.#showAt(target, dataKey, value);
  }

  /** A target can have the source's new last row already: it keeps an empty one where the source has none. */
  insertRow(rowPath: string, isLast: boolean): void {
    this.#changeRows(rowPath, ({ container, position }) => {
      const count = container instanceof Repeatable ? container.children.length : container.rowCount;
      if (isLast && position < count) return;
      if (container instanceof Repeatable) container.addChild(position);
      else container.insertRows(position);
    });
  }

  deleteRows(rowPath: string, count: number): void {
    this.#changeRows(rowPath, ({ container, position }) => {
      if (!(container instanceof Repeatable)) return container.deleteRows(position, count);
      for (let left = count; left > 0; left -= 1) container.removeChild(position);
    });
  }

  moveRow(rowPath: string, offset: number): void {
    this.#changeRows(
      rowPath,
      ({ container, position }) => {
        if (container instanceof Repeatable) container.moveChild(position, offset);
        else container.moveRow(position, offset);
      },
      Math.min(offset, 0),
    );
  }

  /** @param offset from the row to the first one that has another position now */
  #changeRows(rowPath: string, change: (row: Row) => void, offset = 0): void {
    for (const target of this.targetsOf(rowPath)) {
      const row = this.form.fields.getRow(target);
      if (row) change(row);
    }
    const first = Math.max(0, (outerRow(rowPath) ?? 0) + offset);
    this.#showRowsAgain(removeKeyIndices(rowPath), first);
  }

  /** Rows have other positions than before: what is shown of them elsewhere, or in them, may belong to another row. */
  #showRowsAgain(rows: string, first: number): void {
    const followSource = this.sourceOf(rows.slice(0, -1)) !== undefined;
    for (const [source, targets] of this.#targets) {
      const hasMoved = source.startsWith(rows);
      for (const target of targets) {
        if (!hasMoved && (followSource || !target.startsWith(rows))) continue;
        // What all rows show alike is missing in a new one only.
        const isAlike = !hasMoved && isInMoreRows(target, source);
        const changed = isAlike ? new RowSet().add(first) : new RowSet().addFrom(first);
        for (const key of this.#placesOf(target, source, changed)) {
          const sourceKey = keyInRow(key, source);
          this.#showAt(key, sourceKey, this.#shownAt(sourceKey));
        }
      }
    }
  }

  /** Where a target stands, and where it is still to stand: a column by itself gets its rows with its values. */
  #placesOf(target: string, source: string, rows: RowSet): Iterable<string> {
    const { fields, document } = this.form;
    const places = fields.keysOf(target, rows);
    if (isInMoreRows(target, source)) return places;
    const filled = fields.keysOf(source, rows).filter((key) => document.getValue(key) !== null);
    return new Set([...places, ...filled.map((key) => transferKey(key, target))]);
  }

  /** The value of a key; for one with a picture, its address. */
  #shownAt(dataKey: string): unknown {
    const component = this.form.fields.getField(dataKey);
    return showsFile(component) ? component.get("src") : this.form.document.getValue(dataKey);
  }

  targetsOf(dataKey: string): string[] {
    const source = removeKeyIndices(dataKey).replace(/\.+$/, "");
    return (this.#targets.get(source) ?? []).flatMap((target) => {
      if (!isInMoreRows(target, source)) return transferKey(dataKey, target);
      return this.form.fields.keysOf(target).filter((key) => this.toSource(key) === dataKey);
    });
  }

  #showAt(target: string, source: string, value: unknown): void {
    const component = this.form.fields.getField(target);
    const row = component ? undefined : this.form.fields.getRow(target);
    if (component) this.#showIn(component, readItem(this.form, component, source, value));
    if (!row) return;

    const { container } = row;
    addMissingRows(row);
    if (container instanceof Repeatable) return;
    const list = container.getFieldEditorByKey(target);
    const shown = list ? readItem(this.form, list, source, value) : value;
    container.silently(() => container.setCellValue(target, shown));
  }

  #showIn(component: Component, value: unknown): void {
    component.silently(() => {
      if (component instanceof MeasurementTable) component.repeatFromValue(value);
      else if (showsFile(component)) component.setSrc(value as string | null);
      else if (takesValue(component)) component.setValue(value);
      else UI.ghostMsg(html`Invalid repeater target: ${component.dataKey}`);
    });
    this.form.changes.noteShown(component);
  }
}
