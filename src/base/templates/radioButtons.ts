import type { DataEntry } from "../entries/DataEntry";
import { plainText } from "../text/plainText";
import { searchable } from "../text/searchFor";
import { onceFor } from "../values/onceFor";
import type { Offer } from "./listOffers";
import type { PageComponent } from "./PageComponent";
import { componentsByKey } from "./walkPages";

export interface RadioButton {
  key?: string;
  itemId?: string;
  /** What the group stores when it is chosen. Without a name, only the button itself stores that. */
  name: unknown;
  /** It may hold markup. */
  label: unknown;
}

/** The buttons of a radio group; nothing for any other component. */
export function radioButtons({ xtype, items = [] }: PageComponent): RadioButton[] | undefined {
  if (xtype !== "radiogroup") return undefined;
  return items.map((button) => {
    const { key, itemId, boxLabel: label } = button;
    return { key, itemId, name: nameOfButton(button), label };
  });
}

/** What a radio group offers: its buttons go by their labels, or by the names that it stores. */
export function offeredButtons(component: PageComponent): Offer | undefined {
  const named = radioButtons(component)?.filter(({ name }) => name);
  return (
    named && { items: named.map(({ name, label }) => ({ t: plainText(label), v: name })), storesTexts: false }
  );
}

/** What is stored for the button of this label, if it has no name: only the button itself says that it is chosen. */
export function unnamedButton(component: PageComponent, label: string): DataEntry | undefined {
  const chosen = radioButtons(component)?.find(
    (button) => !button.name && searchable(plainText(button.label)) === searchable(label),
  );
  return chosen?.key ? { k: chosen.key, v: true } : undefined;
}

/** Finds the label of the button that a radio group has stored, by the group's key without row indices. */
export const chosenLabels = onceFor((pages: readonly PageComponent[]) => {
  const labelsOf = (group: PageComponent) =>
    new Map(radioButtons(group)?.map(({ name, label }) => [name, plainText(label)]));
  const labels = new Map(
    Array.from(componentsByKey(pages, radioButtons), ([key, group]) => [key, labelsOf(group)]),
  );
  return (key: string, stored: unknown) => labels.get(key)?.get(stored);
});

/**
 * Has a group store what its chosen button is labelled: rules, searches and files ask for what people read. A button whose
 * label doesn't tell it from the others is known by its key. One without `inputValue` is from before: documents have nothing
 * for it, unless it has a name.
 */
export function answerByLabels(buttons: readonly PageComponent[]): void {
  const taken = new Set<unknown>(buttons.map(({ keyName }) => keyName));
  for (const button of buttons.filter(({ inputValue }) => inputValue)) {
    const label = plainText(button.boxLabel || button.fieldLabel).trim();
    button.inputValue = label && !taken.has(label) ? label : button.key;
    taken.add(button.inputValue);
  }
}

export function nameOfButton({ keyName, inputValue }: { keyName?: unknown; inputValue?: unknown }): unknown {
  return keyName ?? (inputValue === true ? undefined : inputValue);
}
