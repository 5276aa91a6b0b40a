import { keyInRow } from "../../../base/calculation/rowsOfKeys";
import { wait } from "../../../base/dates/clock";
import { isEmpty } from "../../../base/values/isEmpty";
import type { Template } from "../../../data/templates/Template";
import type { Component } from "../../../ui/Component";
import { RadioGroup } from "../../../ui/fields/CheckboxGroup";
import { ComboBox } from "../../../ui/fields/ComboBox";
import { reveal } from "../../../ui/reveal";
import { takesValue } from "../../controls/kinds";
import { Repeatable } from "../../controls/rows/Repeatable";
import { Table } from "../../controls/tables/Table";
import { isOpenToFilling } from "../autoFill";
import { choiceFor } from "../capture/valueButtons";
import type { OpenForm } from "../OpenForm";

/** Where a shortcut leads; a row of a table has no component of its own. */
interface ShortcutTarget {
  component: Component;
  tableRow?: number;
}

/**
 * Jumps to another place of the form, which it shows when it was hidden.
 * @param settings what the button is set to: its own settings, or those of the column that it stands in
 */
export function takeShortcut(form: OpenForm, button: Component, settings = button): void {
  const target = findTarget(form, button, settings);
  if (!target) return;
  const { component } = target;
  if (component.hidden) {
    component.set({ hidden: false });
    button.set({ iconColor: settings.get("trackColor") });
    fillIn(form, component, settings.get("defaultValue"));
  }
  showPageOf(form, component);
  void scrollTo(target);
}

/** Shows on the button whether its destination is there yet. */
export function paintShortcut(form: OpenForm, button: Component, settings = button): void {
  if (!settings.get("destination")) return;
  const target = findTarget(form, button, settings);
  const isThere = target !== undefined && !target.component.hidden;
  if (!form.isReadOnly) button.set({ iconColor: settings.get(isThere ? "trackColor" : "voidColor") });
  else if (!isThere) button.set({ hidden: true });
}

function findTarget(form: OpenForm, button: Component, settings: Component): ShortcutTarget | undefined {
  const destination = settings.get("destination");
  return typeof destination === "string" && destination
    ? shortcutTarget(form, button, destination)
    : undefined;
}

/** The fields that the template's shortcuts fill in, by their data keys without rows. */
export function filledByShortcuts(template: Template): ReadonlySet<string> {
  return new Set(template.cascadeBy(({ defaultValue }) => readDefault(defaultValue).name));
}

/** "time:12:30" writes 12:30 into the field "time" of the same row. */
function readDefault(defaultValue: unknown): { name?: string; value?: string } {
  return /^(?<name>[^:]+):(?<value>.*)$/s.exec(String(defaultValue ?? ""))?.groups ?? {};
}

function fillIn(form: OpenForm, destination: Component, defaultValue: unknown): void {
  const { name, value } = readDefault(defaultValue);
  const field = name && form.fields.getField(keyInRow(destination.keyPath, name));
  if (!field || !value || !takesValue(field) || !isOpenToFilling(form, field)) return;
  if (field instanceof RadioGroup) return void field.paste(value);
  const choice = field instanceof ComboBox ? choiceFor(field, value) : undefined;
  field.setValue(isEmpty(choice) ? value : choice);
}

function showPageOf(form: OpenForm, destination: Component): void {
  destination.bringOut();
  form.panel?.setCard(destination.up(({ owner }) => owner === form.pages) ?? destination);
}

/** The page may be drawn only now. */
async function scrollTo({ component, tableRow }: ShortcutTarget): Promise<void> {
  await wait(100);
  if (component.element) reveal(component.element, { block: "start" });
  if (tableRow && component instanceof Table) component.revealRow(tableRow);
}

/** Finds what a destination means for a button in a row. One that ends with a dot means a whole row. */
function shortcutTarget(form: OpenForm, button: Component, destination: string) {
  const dataKey = keyInRow(button.keyPath, destination);
  if (!dataKey.endsWith(".")) return asTarget(form.fields.getField(dataKey));
  const row = form.fields.getRow(dataKey);
  if (!row) return;
  const { container, position } = row;
  return container instanceof Repeatable
    ? asTarget(container.children[position])
    : asTarget(container, position);
}

function asTarget(component: Component | undefined, tableRow?: number): ShortcutTarget | undefined {
  return component && { component, tableRow };
}
