/*
 * The outer function hands back a loader: awaiting it creates a new MenuController and loads it,
 * and the function that comes back derives the entries from that controller at each call, so check
 * marks and the busy state are current.
 */
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { Tag } from "../../data/tags/Tag";
import type { MenuEntries, MenuEntry } from "../../ui/menus/MenuEntry";
import { MenuController } from "./MenuController";
import "./tags.css";

/** The menu that puts tags on documents and takes them off. */
export function tagMenu(formsNow: () => readonly AbstractForm[]): MenuEntries {
  return async () => {
    const menu = new MenuController(formsNow);
    await menu.load();
    return () => entriesOf(menu);
  };
}

function entriesOf(menu: MenuController): MenuEntry[] {
  if (!menu.tags.length) return [{ text: "(none)", disabled: true }];
  return menu.tags.flatMap((tag, index) => {
    // A title goes in wherever the group differs from the previous tag's, so a group whose tags
    // aren't adjacent repeats its title.
    const isNewGroup = (tag.group ?? "") !== (menu.tags[index - 1]?.group ?? "");
    return isNewGroup ? [{ title: tag.group }, entryOf(menu, tag)] : [entryOf(menu, tag)];
  });
}

function entryOf(menu: MenuController, tag: Tag): MenuEntry {
  const { name, bgColor, color } = tag;
  return {
    text: (
      <span className="tag-menu-item" style={{ backgroundColor: bgColor, color }}>
        {name}
      </span>
    ),
    checked: menu.stateOf(tag),
    disabled: menu.isBusy,
    keepOpen: true,
    run: () => menu.turnOver(tag),
  };
}
