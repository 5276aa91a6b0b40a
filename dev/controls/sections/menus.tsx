/*
 * Shows what a button's menu can be made from: a fixed list, a function that builds the list, or
 * an asynchronous function that delivers it later. The same fixed list also opens at the pointer
 * on a right click. Most entries just report their text in a short message, but the language
 * entries change an observable map, from which their list is built. Tips are given as data
 * attributes on plain elements.
 */
import { observable } from "mobx";
import { wait } from "../../../src/base/dates/clock";
import { Button } from "../../../src/ui/buttons/Button";
import { Field } from "../../../src/ui/fields/Field";
import type { MenuEntry } from "../../../src/ui/menus/MenuEntry";
import { openMenu } from "../../../src/ui/menus/openMenu";
import { UI } from "../../../src/ui/UI";
import { Example } from "../Example";

const languages = observable.map<string, boolean>({ German: true, English: false, French: false });
/**
 * Returns a handler instead of showing the message at once; otherwise all messages would appear
 * while the list below is being built.
 */
const said = (text: string) => () => UI.ghostMsg(text);

/**
 * Covers the special cases of a list: a menu two levels deep, a disabled entry with a tip that
 * gives the reason, and a hidden entry between two separators, which leaves those two next to each
 * other.
 */
const actions: MenuEntry[] = [
  { text: "Edit", glyph: "pencil", run: said("Edit") },
  {
    text: "New",
    glyph: "plus",
    menu: [
      { text: "Form", run: said("Form") },
      { text: "Task", menu: [{ text: "For me" }, { text: "For a partner" }] },
    ],
  },
  { text: "Unlock", glyph: "unlock", disabled: true, tip: "Only who locked it can do that" },
  "-",
  { text: "Hidden", hidden: true },
  "-",
  { title: "Files" },
  { text: "Replace", glyph: "upload", files: { accept: ".pdf", pick: ([file]) => UI.ghostMsg(file.name) } },
  { text: "Delete", glyph: "trash", run: said("Delete") },
];

/**
 * A function, so that each call reads the map as it is now. A fixed array would keep the check
 * marks of the moment it was made.
 */
const checks = (): MenuEntry[] => [
  ...[...languages.entries()].map(([text, checked]) => ({
    text,
    checked,
    keepOpen: true,
    // Sets the opposite of the value read when the entry was built: English starts as false, so
    // the first press stores true. To switch back, the entry has to be built again from the
    // changed map.
    run: () => languages.set(text, !checked),
  })),
  { text: "Some of them", checked: "mixed", keepOpen: true },
];

/**
 * Delivers its entries after one second, which leaves time to see the menu waiting. The second
 * text is long to show how the width copes.
 */
async function loaded(): Promise<MenuEntry[]> {
  await wait(1000);
  return [{ text: "Quality" }, { text: "Incoming goods, all sites, this year and last year" }];
}

const long = Array.from({ length: 60 }, (_, i) => ({ text: `Entry ${i + 1}` }));
const content: MenuEntry[] = [
  { content: <Field type="numberfield" label="Width" value={200} width={140} /> },
  "-",
  { text: "Apply" },
];

const Draw = () => (
  <>
    <Example title="Menus">
      <Button menu={actions}>Actions</Button>
      <Button menu={checks}>Check entries</Button>
      <Button menu={loaded}>Loaded when opened</Button>
      <Button menu={long}>Long</Button>
      <Button menu={content}>With a field</Button>
      <Button menu={[]}>Empty</Button>
    </Example>
    <Example title="Opened where the user clicks" height={120}>
      <button
        type="button"
        style={{ flex: 1, border: 0, background: "none", font: "inherit" }}
        onContextMenu={(event) => {
          // Keeps the browser's own context menu from opening on top of this one.
          event.preventDefault();
          openMenu({ entries: actions, at: event });
        }}
      >
        Right click here
      </button>
    </Example>
    <Example title="Tips">
      <span data-tip={"A text with <angle brackets>\nand a second line"}>Text</span>
      <span data-tip-markup="Some <b>markup</b>">Markup</span>
      <span data-tip={"A long tip that says more than fits on one line. ".repeat(4)}>Long</span>
    </Example>
  </>
);

export default { title: "Menus and tips", order: 2, Draw };
