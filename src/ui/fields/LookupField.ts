import { Delay } from "../../base/dates/Delay";
import { settings } from "../Component";
import type { FieldButton } from "./FieldButton";
import { type PickerEvents, PickerField } from "./PickerField";

const lookupSettings = {
  /** Offers a button that asks for a search window of its own. */
  hasAdvancedSearch: false,
  /** Values are chosen in that window only: there is no list to open. */
  isLookup: false,
  /** A press on the field asks for that window, too, not only one on its button. */
  searchesOnPress: true,
};

export interface LookupEvents extends PickerEvents {
  /** The field asks for the search window. */
  advancedSearchClicked: [];
}

/** A picker field that can leave the choice to a search window. */
export class LookupField extends settings(lookupSettings, PickerField) {
  declare readonly emits: LookupEvents;

  readonly #asking = new Delay();

  override init(): void {
    if (this.isLookup) {
      const { editable = false, forceSelection = true, emptyText = "Select..." } = this.initialSettings;
      this.set({ editable, forceSelection: forceSelection && !this.isLocked("readOnly"), emptyText });
    }
    super.init();
  }

  /** In a cell of a table it can be typed into: a press only sets the caret. */
  get isTypedInCell(): boolean {
    return this.isLookup && this.editable && this.get("column") !== undefined;
  }

  /** Asks for the search window. Two presses at once open one. */
  askForSearch(): void {
    if (this.isReadOnly || this.isDisabled) return;
    this.#asking.start(() => this.fire("advancedSearchClicked"), 1);
  }

  override onTriggerClick(): void {
    if (!this.isLookup) super.onTriggerClick();
    else if (this.searchesOnPress) this.askForSearch();
  }

  /** The keys that open a list elsewhere ask for the window, and so does Enter, which ends the edit of a cell. */
  override keyDown(event: KeyboardEvent): boolean {
    const goesOn = super.keyDown(event);
    const { key } = event;
    const isPress = !this.editable && (key === " " || (key === "Enter" && this.get("column") === undefined));
    const asks = this.isLookup && !this.isReadOnly && (key === "ArrowDown" || isPress);
    if (!goesOn || !asks) return goesOn;
    this.onTriggerClick();
    return false;
  }

  protected override get canExpand(): boolean {
    return !this.isLookup && super.canExpand;
  }

  protected override get triggers(): readonly FieldButton[] {
    const search = this.hasAdvancedSearch || this.isLookup ? [searchButton] : [];
    return this.isLookup ? search : [...search, ...super.triggers];
  }
}

const searchButton: FieldButton = {
  id: "search",
  glyph: "magnifying-glass",
  label: "Search",
  press: (field) => (field as LookupField).askForSearch(),
};
