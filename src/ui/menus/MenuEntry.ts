import type { ReactNode } from "react";
import type { PickedFiles } from "../buttons/FileInput";
import type { Icon } from "../icons";

/** One line of a menu that can be chosen. */
export interface MenuItem {
  text: ReactNode;
  /** Icon in front of the text. */
  glyph?: Icon;
  /** Anything else in front of the text. */
  icon?: ReactNode;
  hidden?: boolean;
  /** Stays out of sight until this key is pressed while the menu is open. */
  revealedBy?: string;
  disabled?: boolean;
  /** Explains the entry, or why it is disabled. */
  tip?: string;
  className?: string;
  /** Makes the entry one to check; "mixed" is neither on nor off. */
  checked?: boolean | "mixed";
  /** Runs when the entry is chosen. */
  run?: () => unknown;
  /** The menu stays open. */
  keepOpen?: boolean;
  menu?: MenuEntries;
  /** Where the entry's own menu opens: "tl-tr?" unless given. */
  menuAlign?: string;
  /** Lets the user choose files. */
  files?: PickedFiles;
}

/** A separator, a heading, or anything else, such as a field. */
export type MenuEntry = MenuItem | "-" | { title: ReactNode } | { content: ReactNode };

/** A function is called each time the menu opens, and again when the state that it read changes. */
export type MenuEntries = MenuEntry[] | (() => MenuEntry[] | Promise<MenuEntry[] | (() => MenuEntry[])>);

export function isItem(entry: MenuEntry): entry is MenuItem {
  return typeof entry === "object" && "text" in entry;
}
