import type { ReactNode } from "react";
import { optional } from "../../Component";
import type { ItemStore, ListItem } from "./items";

/** How every list field takes its items, shows them and looks for them. */
export const comboSettings = {
  /** What can be chosen, as plain data or as a live store of records. */
  items: [] as readonly ListItem[],
  store: optional<ItemStore>(),
  /** The items are still being loaded. */
  isLoading: false,
  /** The list hasn't come: the field is disabled until it does. */
  lacksList: false,
  /** The member of an item that is shown, and the one that is stored: the same one unless given. */
  displayField: "t",
  valueField: optional<string>(),
  /** Only items that hold exactly `filterValue` in their `filterField` are offered. */
  filterField: "f",
  filterValue: optional<unknown>(),
  /** Narrows the list further. */
  itemFilter: optional<(item: ListItem) => boolean>(),

  /** Typed text matches anywhere in an item's text, not only at its start. */
  anyMatch: true,
  /** Only what is in the list can be chosen. Without it, any text can be typed. */
  forceSelection: false,
  /** A typed text that isn't in the list stays as an error, where it would else give way to what was chosen. */
  refusesUnlisted: false,
  selectOnTab: true,
  /** The best match is highlighted, so that Enter chooses it. */
  autoSelect: true,
  multiSelect: false,
  /** The list closes after each choice, also where several can be made. */
  collapseOnSelect: false,
  delimiter: ", ",

  /** A press into the field opens the list, also where one can type. */
  triggerOnClick: false,

  /** The items form a tree. */
  isTreeCombo: false,
  /** Items with others under them can be chosen, too. */
  allowParentSelection: false,
  /** Draws an item in the list; its text when not given. */
  drawItem: optional<(item: ListItem) => ReactNode>(),
  /** The same for templates: markup in which a name in braces stands for that member of the item. */
  rowTpl: optional<string>(),
  /** On a page narrower than this, the list of a tree is as wide as the page: deep branches need the room. */
  maxWindowWidthToStretchPicker: 600,
  /** Draws the chosen value over its text, in a field that is only picked from. */
  drawValue: optional<(value: unknown) => ReactNode>(),
  noItemsText: "(none)",
  itemCls: optional<string>(),

  /** Looks items up elsewhere for what was typed, in place of searching the list. Pages are counted from 1. */
  query: optional<(text: string, page: number) => Promise<readonly ListItem[]>>(),
  queryDelay: optional<number>(),
  minChars: optional<number>(),
  /** So many items at once, with buttons to go on. Without it, the list is one long page. */
  pageSize: optional<number>(),
  /** A field that grows is as wide as its longest item, not only as what it holds. */
  growToLongestValue: true,
};
