/**
 * The names of the events that components emit, by family. A folder with events of its own adds a family.
 * @public
 */
export interface ComponentEventNames {
  component: "afterrender" | "destroy" | "click";
  container: "add" | "remove";
  field: "change" | "focus" | "blur" | "reset" | "validitychange" | "keydown" | "keyup" | "specialkey";
  picker:
    | "expand"
    | "collapse"
    | "beforequery"
    | "beforeselect"
    | "select"
    | "deselect"
    | "advancedSearchClicked";
}

export type ComponentEvent = ComponentEventNames[keyof ComponentEventNames];
