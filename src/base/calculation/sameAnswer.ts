import type { DataEntry } from "../entries/DataEntry";
import { DocumentData } from "../entries/DocumentData";
import { firstByKey } from "../entries/firstContents";
import { type ChangingTemplate, formerNames } from "../templates/formerSettings";
import type { PageComponent } from "../templates/PageComponent";
import { nameOfButton } from "../templates/radioButtons";
import { componentsByKey } from "../templates/walkPages";
import { removeKeyIndices } from "../text/strings";
import { renamedChoices } from "./radioChoices";

/** What a radio button is called, and behind that what it was called before, the latest first. */
type Names = readonly unknown[];

/**
 * Gives for an answer of one radio group that of another which means the same: the buttons of either can have got other names
 * since both had the same.
 */
export function sameAnswer(answer: unknown, own: readonly Names[] = [], other: readonly Names[]): unknown {
  for (const name of [answer, ...(buttonCalled(answer, own) ?? [])]) {
    const button = buttonCalled(name, other);
    if (button) return button[0];
  }
  return answer;
}

/** Gives the values of a template's documents, whose radio groups say what their buttons are called by now. */
export function withPresentAnswers(template: ChangingTemplate): (data: DataEntry[]) => DataEntry[] {
  const groups = namedButtons(componentsByKey(template.pages), template);
  if (!groups.size) return (data) => data;
  return (data) => {
    const renamed = firstByKey(renamedChoices(new DocumentData({ data, files: [] }), template));
    return data.map((entry) => {
      const buttons = groups.get(removeKeyIndices(entry.k));
      if (!buttons) return entry;
      return { ...entry, v: renamed.get(entry.k) ?? sameAnswer(entry.v, buttons, buttons) };
    });
  };
}

/** The names of the buttons in each radio group, by its data key. */
export function namedButtons(
  fields: ReadonlyMap<string, PageComponent>,
  template: ChangingTemplate,
): ReadonlyMap<string, readonly Names[]> {
  const namesOf = (button: PageComponent): Names => [
    nameOfButton(button),
    ...formerNames(button.itemId, template),
  ];
  const groups = [...fields].filter(([, { xtype }]) => xtype === "radiogroup");
  return new Map(groups.map(([key, { items = [] }]) => [key, items.map(namesOf)]));
}

/** Another button can have a former name by now. */
function buttonCalled(name: unknown, buttons: readonly Names[]): Names | undefined {
  return buttons.find(([present]) => present === name) ?? buttons.find((names) => names.includes(name));
}
