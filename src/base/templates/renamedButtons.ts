import type { KnownId } from "./movedKeys";
import type { PageComponent } from "./PageComponent";
import { nameOfButton } from "./radioButtons";
import { walkPages } from "./walkPages";

/** What choices are called from now on, by the data keys of their fields and by what they were called. */
export type RenamedChoices = ReadonlyMap<string, ReadonlyMap<string, string>>;

/** The names of radio buttons. One that has none for the moment keeps its last one. */
export function buttonNames(
  pages: readonly PageComponent[] = [],
  lastNames: readonly KnownId[] = [],
): KnownId[] {
  const names = [...lastNames, ...walkPages(pages, buttonsOf).flat()];
  return [...new Map(names.map((button) => [button.itemId, button])).values()];
}

/** The radio buttons that have other names by now. A group stores the name of the chosen one. */
export function renamedButtons(
  formerNames: readonly KnownId[],
  pages: readonly PageComponent[] = [],
): RenamedChoices {
  const former = new Map(formerNames.map(({ itemId, id }) => [itemId, id]));
  const groups = walkPages(pages, (group, _keys, _names, key) => {
    const renamed = buttonsOf(group)?.flatMap(({ itemId, id }) => {
      const from = former.get(itemId);
      return from && from !== id ? [[from, id] as const] : [];
    });
    return key && renamed?.length ? ([key, new Map(renamed)] as const) : undefined;
  });
  return new Map(groups);
}

function buttonsOf({ xtype, items = [] }: PageComponent): KnownId[] | undefined {
  if (xtype !== "radiogroup") return undefined;
  return items.flatMap((button) => {
    const name = nameOfButton(button);
    return button.itemId && name ? [{ itemId: button.itemId, id: String(name) }] : [];
  });
}
