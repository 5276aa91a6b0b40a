import { flushSync } from "react-dom";
import { Info } from "../../../core/settings/Info";
import { type Component, optional, registerType, type Settings, settings } from "../../../ui/Component";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { titleSettings } from "../boxes/Panel";
import type { ActionButton } from "../buttons/ActionButton";
import { PhotoButton } from "../buttons/PhotoButton";
import { focusFirstField } from "../focusFirstField";
import { type Direction, stepOf } from "./moveArrows";
import { Repeatable, type RepeatableEvents } from "./Repeatable";

/** What the rows are being changed by, each with a tool of its own. */
export type RowMode = "remove" | "move";

const panelSettings = {
  ...titleSettings,
  /** Hides the panel while it has no rows. */
  hideEmpty: false,
  /** The camera stays open, photo after photo. */
  burstMode: false,
  /** Draws every row, near the view or not: for print. */
  drawsAll: false,
  mode: optional<RowMode>(),
  /** The number of columns that the panel's layout has room for at the moment. */
  columnsShown: optional<number>(),
};

const photoTypes = ["photofield", "canvas"];

interface PanelEvents extends RepeatableEvents {
  /** The user wants photos that make new rows: from the camera, from the album, or these files. */
  takephoto: [];
  getphotoalbum: [];
  photochange: [files: readonly File[]];
}

/** A group of fields that repeats: a row for each that the document has. */
export class DynamicPanel extends settings(panelSettings, Repeatable) {
  declare readonly emits: PanelEvents;

  protected override readonly rowCls = "dynamicpanel_child";
  #buttons: ActionButton[] = [];
  /** The row that is drawn wherever it lies, so that it can be scrolled to. */
  #wanted: Component | undefined;

  override init(): void {
    super.init();
    this.#hideWhileEmpty();
  }

  get mayChangeRows(): boolean {
    return !this.isReadOnly;
  }

  get rowCount(): number {
    return this.children.length;
  }

  /** The photo or drawing field that every row has; with it the panel is an album. */
  get photoPattern(): Readonly<Settings> | undefined {
    return this.getFirstFieldByXType(photoTypes);
  }

  /** Whether photos make new rows: not where the user may change none. */
  get takesPhotos(): boolean {
    const isClosed = !this.get("isDesigned") && this.down(isPhoto)?.isLocked("readOnly");
    return this.photoPattern !== undefined && !isClosed;
  }

  /** The first field of one of the types in the pattern, not in a part with a key of its own. */
  getFirstFieldByXType(types: readonly string[]): Readonly<Settings> | undefined {
    return this.pattern && firstOf([this.pattern], types, true);
  }

  /** The photo or drawing field of a row. Rows are added until there is one. */
  getImageFieldAt(position: number): Component | undefined {
    while (this.children.length <= position && this.addChild()) {}
    const row = this.children[position];
    return row && isPhoto(row) ? row : row?.down(isPhoto);
  }

  /** Turns the tools of a mode on or off. One mode ends the other. */
  toggle(mode: RowMode, isOn = this.mode !== mode): void {
    this.set({ mode: isOn ? mode : undefined });
    this.updateButtons();
  }

  /** How many rows stand side by side. */
  getColumnsNumber(): number {
    const { type, columns } = readLayout(this);
    if (type === "hbox") return Number.POSITIVE_INFINITY;
    if (type === "table") return Number(columns) || this.columnsShown || Number.POSITIVE_INFINITY;
    if (type !== "grid") return 1;
    const shown = this.columnsShown ?? (Number(columns) || 1);
    return Math.max(1, Math.floor(shown / (Number(this.pattern?.colspan) || 1)));
  }

  stepRow(row: Component, direction: Direction): readonly Component[] | undefined {
    const perLine = Math.min(this.getColumnsNumber(), this.children.length);
    return this.moveChild(row, stepOf(direction, perLine));
  }

  /** Lets a button of the form add, remove or move rows, or take photos for them. */
  registerButton(button: ActionButton): void {
    this.#buttons.push(button);
    button.on("destroy", () => {
      this.#buttons = this.#buttons.filter((other) => other !== button);
    });
    button.set({ holder: this });
    const { action } = button;
    if (button instanceof PhotoButton) this.#relayPhotos(button);
    else if (action === "move" || action === "remove")
      button.on("click", () => this.toggle(action), this.ended);
    else button.on("click", () => this.addRow(), this.ended);
    this.#updateButton(button);
  }

  /** Shows on the form's buttons what can be done now. */
  updateButtons(): void {
    for (const button of this.#buttons) this.#updateButton(button);
  }

  /** Whether an element belongs to the panel, or to a button for its rows. */
  holds(element: Element): boolean {
    return [this, ...this.#buttons].some((part) => part.element?.contains(element));
  }

  /** The user adds a row, and goes on there. */
  addRow(): void {
    const row = flushSync(() => {
      const added = this.addChild();
      added?.bringOut();
      return added;
    });
    if (row) focusFirstField(row);
  }

  override addChild(position?: number): Component | undefined {
    const row = super.addChild(position);
    this.#rowsChanged();
    return row;
  }

  override removeChild(child: Component | number): void {
    if (this.children.length === 1) this.toggle("remove", false);
    super.removeChild(child);
    this.#rowsChanged();
  }

  protected override showChild(row: Component): void {
    this.#wanted?.set({ isWanted: undefined });
    this.#wanted = row;
    row.set({ isWanted: true });
  }

  #updateButton(button: ActionButton): void {
    const { mode } = this;
    const isToggle = button.action === "move" || button.action === "remove";
    button.set({
      disabled: mode !== undefined && mode !== button.action,
      pressed: isToggle ? mode === button.action : undefined,
    });
  }

  #rowsChanged(): void {
    this.#hideWhileEmpty();
    this.updateButtons();
  }

  #hideWhileEmpty(): void {
    if (this.hideEmpty) this.set({ hidden: this.children.length === 0 });
  }

  #relayPhotos(button: PhotoButton): void {
    const { ended } = this;
    button.on("click", () => void (Info.camera && this.fire("takephoto")), ended);
    button.on("takephoto", () => void this.fire("takephoto"), ended);
    button.on("getphotoalbum", () => void this.fire("getphotoalbum"), ended);
    button.on("photochange", (_, files) => void this.fire("photochange", files), ended);
  }
}

function isPhoto({ type }: Component): boolean {
  return photoTypes.includes(type);
}

function firstOf(
  items: readonly Readonly<Settings>[],
  types: readonly string[],
  isPattern = false,
): Readonly<Settings> | undefined {
  for (const item of items) {
    if (types.includes(String(item.xtype))) return item;
    const isSameRow = isPattern || !item.key || item.shallow;
    const inner = isSameRow ? ((item.items ?? []) as readonly Readonly<Settings>[]) : [];
    const found = firstOf(inner, types);
    if (found) return found;
  }
  return undefined;
}

registerType("dynamicpanel", DynamicPanel);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    dynamicpanel: typeof DynamicPanel;
  }
}
