import type { PageComponent } from "./PageComponent";
import { nameOfButton } from "./radioButtons";
import { walkPages } from "./walkPages";

/** What choices are called from now on, by the data keys of their fields and by what they were called. */
export type RenamedChoices = ReadonlyMap<string, ReadonlyMap<string, string>>;

/** The radio buttons that have got another name by a change of the pages. A group stores the name of the chosen one. */
export function renamedButtons(
  before: readonly PageComponent[] = [],
  after: readonly PageComponent[] = [],
): RenamedChoices {
  const former = new Map(walkPages(before, buttonsOf).flat());
  const groups = walkPages(after, (group, _keys, _names, key) => {
    const renamed = buttonsOf(group)?.flatMap(([itemId, name]) => {
      const from = former.get(itemId);
      return from && name && from !== name ? [[from, name] as const] : [];
    });
    return key && renamed?.length ? ([key, new Map(renamed)] as const) : undefined;
  });
  return new Map(groups);
}

function buttonsOf({ xtype, items = [] }: PageComponent): [itemId: string, name: string][] | undefined {
  if (xtype !== "radiogroup") return undefined;
  return items.flatMap((button) =>
    button.itemId ? [[button.itemId, String(nameOfButton(button) ?? "")]] : [],
  );
}
