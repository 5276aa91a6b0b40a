import type { DataEntry } from "../entries/DataEntry";
import type { DocumentData } from "../entries/DocumentData";
import type { PageComponent } from "../templates/PageComponent";
import { walkPages } from "../templates/walkPages";

/**
 * What the radio groups of a document hold by now. A group stores the name of its chosen button, and the designer may
 * have changed that name since, or given the first one. The button, which stores that it is chosen, tells.
 */
export function renamedChoices(
  document: Pick<DocumentData, "getRecords" | "getValue">,
  pages: readonly PageComponent[] = [],
): DataEntry[] {
  return walkPages(pages, ({ xtype, key, items = [] }, path) => {
    if (xtype !== "radiogroup" || !key) return [];
    const names = new Set(items.map(nameOf));
    return items.flatMap((button) => {
      if (!button.key) return [];
      const chosen = document.getRecords(path + button.key).filter(({ v }) => v === true);
      return chosen.flatMap(({ k }) => {
        const groupKey = k.slice(0, -button.key!.length) + key;
        const stored = document.getValue(groupKey);
        const v = nameOf(button);
        return stored === v || (stored !== null && names.has(stored)) ? [] : [{ k: groupKey, v }];
      });
    });
  }).flat();
}

/** What a group stores for one of its buttons. */
function nameOf({ keyName, inputValue }: PageComponent): unknown {
  return keyName ?? inputValue ?? null;
}
