import type { MenuEntry } from "../../ui/menus/MenuEntry";

interface CreateActions {
  /** Left out where no document can be made. */
  newForm?: () => unknown;
  newTask: () => unknown;
}

/** The menu of a "New" button that leads to a document or to a task. */
export function createMenu({ newForm, newTask }: CreateActions): MenuEntry[] {
  return [
    { text: "Create new form", glyph: "file", hidden: !newForm, run: newForm },
    { text: "Create new task", glyph: "calendar", run: newTask },
  ];
}
