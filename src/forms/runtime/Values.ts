import { readMeasurements } from "../../base/calculation/readRows";
import { clock, type Timer } from "../../base/dates/clock";
import { timestamp } from "../../base/dates/times";
import { convertStringToReverseDD } from "../../base/numbers/coordinates";
import { type DetailEnds, detailEnds, ownerOf } from "../../base/templates/fieldValues";
import { removeKeyIndices } from "../../base/text/strings";
import { needsNoEntry } from "../../base/values/needsNoEntry";
import { removeWhere } from "../../base/values/removeWhere";
import type { LocationMarker } from "../../data/documents/AbstractForm";
import { Component } from "../../ui/Component";
import { BaseField } from "../../ui/fields/BaseField";
import { takesValue, type ValueControl } from "../controls/kinds";
import { Table } from "../controls/tables/Table";
import { addMissingRows } from "./FieldFinder";
import { formatValue } from "./formatValue";
import type { OpenForm } from "./OpenForm";

/** A change that a control has reported and that isn't in the document yet. */
interface PendingChange {
  dataKey: string;
  value: unknown;
  component: Component;
  isFilledIn: boolean;
}

/** The one road by which a value gets into the document, whoever changes it. */
export class Values {
  #pending: PendingChange[] = [];
  /** They show already what the document holds once somebody has entered something. */
  #filledAnew: ValueControl[] = [];
  #timer: Timer | undefined;
  #fillsIn = false;
  readonly #unnamed = new Set<string>();
  #endOf: DetailEnds | undefined;
  /** The position that somebody is still typing: "47.4, 8" becomes "47.4, 8.54", and the document was never there. */
  #typedMarker: LocationMarker | undefined;

  constructor(readonly form: OpenForm) {}

  /** The template fills a field in. Where two have the document open, that gives way to what somebody has entered. */
  fillIn(field: ValueControl, value: unknown): void {
    this.#fillsIn = true;
    try {
      field.setValue(value);
    } finally {
      this.#fillsIn = false;
    }
  }

  /** The same for a field that was filled in ahead. To look at a document changes nothing in it: that waits for the first edit. */
  fillInAnew(field: ValueControl, value: unknown): void {
    field.silently(() => field.setValue(value));
    this.#filledAnew.push(field);
    this.#flushSoon();
  }

  /** Takes over what a control reports, a moment later, so that the control is done with it first. */
  onFieldChange(component: Component, value: unknown): void {
    const { dataKey } = component;
    if (this.form.isReadOnly || !dataKey || component.get("isCustomValue")) return;
    this.#pending.push({ dataKey, value, component, isFilledIn: this.#fillsIn });
    this.#flushSoon();
  }

  onLeave(): void {
    if (!this.#typedMarker) return;
    this.flush();
    this.#typedMarker = undefined;
  }

  /** Writes the changes that wait. Whatever moves data keys calls it first, or they land in another row. */
  flush(): void {
    clock.clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#write(this.#pending.splice(0));
    if (this.form.document.dirty) this.#write(this.#filledAnew.splice(0).flatMap(this.#changeAhead, this));
  }

  /** Nothing where the user has entered something else, or has removed the row. */
  #changeAhead(component: ValueControl): PendingChange | [] {
    const { dataKey = "" } = component;
    const isAhead = this.form.has(component) && this.form.document.getRecord(dataKey)?.filledIn === "ahead";
    return isAhead ? { dataKey, value: component.getValue(), component, isFilledIn: true } : [];
  }

  #flushSoon(): void {
    this.#timer ??= clock.setTimeout(() => this.flush(), 10);
  }

  #write(changes: readonly PendingChange[]): void {
    if (changes.length === 0) return;
    this.form.changes.during(() => {
      for (const { dataKey, value, component, isFilledIn } of changes) {
        this.setValue(dataKey, formatValue(value, component), component);
        if (isFilledIn) this.form.document.noteFilledIn(dataKey);
      }
    });
  }

  /**
   * Writes a value, or removes it when it is empty, with everything that depends on it.
   * @param shownIn the component that has it already; true when it is still to be shown
   */
  setValue(dataKey: string, value: unknown, shownIn?: Component | true): void {
    const { document, changes, repeaters, lists, styles, isLeft } = this.form;
    if (isLeft) return;
    const stored = document.isCleared(dataKey) ? "" : document.getValue(dataKey);
    const next = needsNoEntry(value) ? this.#emptyEntryFor(shownIn) : value;
    if (next === stored || (next === null && value === stored)) return;

    changes.during(() => {
      styles.beforeChange(dataKey);
      if (next === null) document.removeRecord(dataKey);
      else document.setValue(dataKey, next);
      const component = shownIn === true ? this.#show(dataKey, value) : shownIn;
      if (component) lists.writeSubKeys(component, dataKey, value);
      else if (shownIn && !this.form.pages) this.#letItemWait(dataKey);
      repeaters.show(dataKey, value);
      changes.note(dataKey);
      if (component) this.#noteLocation(component, dataKey, value);
    });
  }

  /** Stores what belongs to the items that formulas chose before there were pages: only fields know their lists. */
  nameEarlyResults(): void {
    for (const dataKey of this.#unnamed) {
      const value = this.form.document.getValue(dataKey);
      const component = this.#show(dataKey, value);
      if (component) this.form.lists.writeSubKeys(component, dataKey, value);
    }
    this.#unnamed.clear();
  }

  /** What belongs to the former item goes at once, or the field would show that. */
  #letItemWait(dataKey: string): void {
    const { document, template } = this.form;
    this.#endOf ??= detailEnds(template.keyMap);
    if (!this.#endOf(`${dataKey}-display`)) return;
    this.#unnamed.add(dataKey);
    for (const { k } of document.getRecords(dataKey, true))
      if (k !== dataKey && ownerOf(k, this.#endOf) === dataKey) this.setValue(k, null);
  }

  /** Returns the component that shows the value now; for the cell of a table, its editor. */
  #show(dataKey: string, value: unknown): Component | undefined {
    const row = this.form.fields.getRow(dataKey);
    // A formula can give more rows than its target has yet.
    if (row && !needsNoEntry(value)) addMissingRows(row);
    const container = row?.container;
    if (container instanceof Table) {
      container.silently(() => container.setCellValue(dataKey, value));
      return container.getFieldEditorByKey(dataKey);
    }
    const measured = this.form.fields.getMeasurements(dataKey);
    if (measured) {
      const { table, place } = measured;
      table.showRow(place, readMeasurements(this.form, table.dataKey ?? "", place)[place]);
      return undefined;
    }
    const component = this.form.fields.getField(dataKey);
    if (takesValue(component)) component.silently(() => component.setValue(value));
    return component ?? container ?? this.form.tags.showChoice(dataKey);
  }

  /** Some templates record where a document was when one of its fields names a position. */
  #noteLocation(component: Component, dataKey: string, value: unknown): void {
    if (component.get("skipLocationSave")) {
      component.set({ skipLocationSave: undefined });
      return;
    }
    const { document, template } = this.form;
    if (!template.locationSettings.saveFromKeys?.includes(removeKeyIndices(dataKey))) return;
    removeWhere(document.locationMarkers, (each) => each === this.#typedMarker && each.key === dataKey);
    const coordinates = convertStringToReverseDD(value);
    if (!coordinates) return;
    const marker = { key: dataKey, type: 1, location: { coordinates }, timestamp: timestamp() };
    document.locationMarkers.push(marker);
    if (component instanceof BaseField && component.isTypedIn) this.#typedMarker = marker;
  }

  /** What stands for nothing: no entry, unless the template or the field itself would put something in its place. */
  #emptyEntryFor(field: Component | true | undefined): null | "" {
    if (!(field instanceof Component)) return null;
    const { value, checked, autofill } = field.initialSettings;
    const isFilled = this.form.filledByShortcuts.has(removeKeyIndices(field.dataKey ?? ""));
    return needsNoEntry(value) && !checked && !autofill && !isFilled ? null : "";
  }
}
