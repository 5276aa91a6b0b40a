import type { DataEntry } from "../entries/DataEntry";
import type { DocumentData } from "../entries/DocumentData";
import { type ChangingTemplate, formerNames } from "../templates/formerSettings";
import type { PageComponent } from "../templates/PageComponent";
import { type RadioButton, radioButtons } from "../templates/radioButtons";
import { walkPages } from "../templates/walkPages";
import { removeKeyIndices } from "../text/strings";
import { onceFor } from "../values/onceFor";

type Values = Pick<DocumentData, "getRecords" | "getValue">;

interface Group {
  key: string;
  buttons: readonly (RadioButton & { key: string })[];
}

/**
 * What the radio groups of a document hold by now. A group stores the name of its chosen button, and the designer may
 * have changed that name since, or given the first one. The button, which stores that it is chosen, tells, also where another
 * one has its former name by now.
 */
export function renamedChoices(document: Values, template: ChangingTemplate): DataEntry[] {
  return groupsIn(template.pages ?? []).flatMap(({ key, buttons }) =>
    buttons.flatMap((button) => {
      const chosen = document.getRecords(button.key).filter(({ v }) => v === true);
      return chosen.flatMap(({ k }) => {
        const stored = document.getValue(inRowOf(k, key));
        const isOthers = stored !== null && buttons.some(({ name }) => name === stored);
        const stays = isOthers && !formerNames(button.itemId, template).includes(stored);
        return stays || stored === button.name ? [] : [{ k: inRowOf(k, key), v: button.name }];
      });
    }),
  );
}

/** What the buttons of groups are to store where only the group has got its value, as from an import or default data. */
export function chosenButtons(document: Values, pages: readonly PageComponent[] = []): DataEntry[] {
  return groupsIn(pages).flatMap(({ key, buttons }) =>
    document.getRecords(key).flatMap(({ k, v }) => {
      if (!buttons.some(({ name }) => name === v)) return [];
      const entries = buttons.map((button) => ({ k: inRowOf(k, button.key), v: button.name === v || null }));
      return entries.filter((entry) => (document.getValue(entry.k) || null) !== entry.v);
    }),
  );
}

/** The keys under which the buttons of a radio group store that they are chosen. Other fields have none. */
export function buttonKeys(dataKey: string, pages: readonly PageComponent[] = []): string[] {
  const group = groupsIn(pages).find(({ key }) => key === removeKeyIndices(dataKey));
  return group?.buttons.map(({ key }) => inRowOf(dataKey, key)) ?? [];
}

/** Gives the key of the radio group that a button's value belongs to. Other fields have none. */
export function groupsOfButtons(
  pages: readonly PageComponent[] = [],
): (buttonKey: string) => string | undefined {
  const groups = new Map(
    groupsIn(pages).flatMap(({ key, buttons }) => buttons.map((button) => [button.key, key])),
  );
  return (buttonKey) => {
    const key = groups.get(removeKeyIndices(buttonKey));
    return key && inRowOf(buttonKey, key);
  };
}

/** The buttons whose groups store their names: what they store themselves says nothing more. Their keys, without row indices. */
export function namedButtonKeys(pages: readonly PageComponent[] = []): ReadonlySet<string> {
  const buttons = groupsIn(pages).flatMap((group) => group.buttons);
  return new Set(buttons.flatMap(({ key, name }) => (name === null ? [] : key)));
}

const groupsIn = onceFor((pages: readonly PageComponent[]): Group[] =>
  walkPages(pages, (component, path) => {
    const buttons = radioButtons(component);
    if (!buttons || !component.key) return undefined;
    const withKeys = buttons.flatMap(({ key, name = null, ...button }) =>
      key ? { ...button, key: path + key, name } : [],
    );
    return { key: path + component.key, buttons: withKeys };
  }),
);

/** The key of a field that lies beside another one, in the same row: "a.b" beside "a.2.c" is "a.2.b". */
function inRowOf(dataKey: string, field: string): string {
  return dataKey.slice(0, dataKey.lastIndexOf(".") + 1) + field.slice(field.lastIndexOf(".") + 1);
}
