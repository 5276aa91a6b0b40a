import type { KnownId } from "./movedKeys";
import type { PageComponent } from "./PageComponent";
import { nameOfButton } from "./radioButtons";
import { walkPages } from "./walkPages";

/** What choices are called from now on, by the data keys of their fields and by what they were called. */
export type RenamedChoices = ReadonlyMap<string, ReadonlyMap<string, string>>;

/** What radio buttons are known by: their names, within their groups. */
export function buttonIds(pages: readonly PageComponent[] = []): KnownId[] {
  return walkPages(pages, (group) => {
    if (group.xtype !== "radiogroup") return undefined;
    return (group.items ?? []).flatMap((button) => {
      const name = nameOfButton(button);
      return button.itemId && name ? [{ itemId: button.itemId, id: startOf(group) + String(name) }] : [];
    });
  }).flat();
}

/**
 * The radio buttons that have other names by now. A group stores the name of the chosen one.
 * @param moves from one of `buttonIds` to another
 */
export function renamedButtons(
  moves: Iterable<readonly [from: string, to: string]>,
  pages: readonly PageComponent[] = [],
): RenamedChoices {
  const changes = [...moves].filter(([from, to]) => from !== to);
  if (!changes.length) return new Map();
  const groups = walkPages(pages, (group, _keys, _names, key) => {
    const start = startOf(group);
    const own = changes.filter((ids) => ids.every((id) => id.startsWith(start)));
    const names = own.map(([from, to]) => [from.slice(start.length), to.slice(start.length)] as const);
    return key && names.length ? ([key, new Map(names)] as const) : undefined;
  });
  return new Map(groups);
}

function startOf({ itemId }: PageComponent): string {
  return `${itemId}:`;
}
