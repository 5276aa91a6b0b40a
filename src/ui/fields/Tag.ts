import { isBlank } from "../../base/values/isEmpty";
import { isObject } from "../../base/values/isObject";
import { registerType, settings } from "../Component";
import { detailsOf, type ListItem, valueIn } from "./lists/items";
import { TagField } from "./TagField";

/** A chosen value as a document holds it: with its text before any translation, where that is another one. */
export interface TagRow {
  _: unknown;
  "_-display"?: unknown;
  /** The filter value of its item, and the values of the list's own fields. */
  [detail: `_-${string}`]: unknown;
}

const tagSettings = {
  /** The form writes and reads its rows in a way of its own. */
  isCustomValue: true,
  createNewOnEnter: true,
  createNewOnBlur: true,
};

/** Picks several values from a form's list. Its value has one row for each. */
export class Tag extends settings(tagSettings, TagField) {
  /** What was chosen before a filter left some of it out, and the value that this has given. */
  #narrowed: { from: readonly TagRow[]; to: unknown } | undefined;

  override init(): void {
    if (this.forceSelection) this.set({ createNewOnEnter: false, createNewOnBlur: false });
    super.init();
  }

  protected override chosenIn(value: unknown): readonly unknown[] {
    return (value as readonly TagRow[]).map((row) => row._);
  }

  protected override valueWith(chosen: readonly unknown[]): unknown {
    return chosen.map((value) => this.#rowOf(value));
  }

  /** Takes rows as documents hold them, and whatever else a tag field takes. */
  protected override readValue(given: unknown): unknown {
    const list: readonly unknown[] = Array.isArray(given) ? given : isBlank(given) ? [] : [given];
    return list.map((choice): TagRow => {
      const row = isRow(choice) ? choice : { _: choice };
      const value = this.readChoice(this.#itemIn(row) ?? row._);
      const text = row["_-display"];
      if (text !== undefined) return { _: value, "_-display": text };
      return isObject(row._) ? this.#newRow(value) : this.#rowOf(value);
    });
  }

  /** What is stored beside a value tells which item it stands for; nothing new where that is known. */
  #itemIn({ _: value, ...stored }: TagRow): ListItem | undefined {
    if (isObject(value) || !Object.keys(stored).length) return undefined;
    const { "_-display": text, "_-filter": f, ...others } = stored;
    const cf = Object.fromEntries(Object.entries(others).map(([name, detail]) => [name.slice(2), detail]));
    const item = this.storedItem(value, text, { f, cf });
    return this.holds(value, detailsOf(item, this.displayField)) ? undefined : item;
  }

  protected override write(name: string, value: unknown): void {
    const { filterValue, rows } = this;
    super.write(name, value);
    // The filter that a form opens with is nobody's change: what the document holds stays.
    if (!this.isReady || this.filterValue === filterValue || this.inherited("isOpening")) return;
    this.whenListed(() => this.#dropMissing(rows));
  }

  /** The chosen values as the document holds them. */
  get rows(): readonly TagRow[] {
    return Array.isArray(this.value) ? this.value : [];
  }

  #rowOf(value: unknown): TagRow {
    return this.rows.find((row) => row._ === value) ?? this.#newRow(value);
  }

  #newRow(value: unknown): TagRow {
    const hasOwnText = (this.valueField || this.displayField) !== this.displayField;
    const item = hasOwnText ? this.itemOf(value) : undefined;
    return item ? { _: value, "_-display": this.#storedText(item) } : { _: value };
  }

  #storedText(item: ListItem): unknown {
    return valueIn(item, "ot") ?? this.itemText(item);
  }

  /**
   * Where only the list counts, what a new filter doesn't offer is chosen no more, until that filter goes again. In its place,
   * a required field can have taken the only item that is offered.
   */
  #dropMissing(before: readonly TagRow[]): void {
    if (!this.forceSelection || this.isReadOnly || !this.allItems.length) return;
    const from = this.#narrowed?.to === before ? this.#narrowed.from : before;
    const kept = from.flatMap((row) => {
      const item = this.#offeredFor(row);
      const former = this.itemOf(row._);
      if (!item || !former || this.#passesFilter(former)) return item ? row : [];
      this.hold(item);
      return this.#newRow(row._);
    });
    if (kept.length || this.value === before) this.setValue(kept);
    this.#narrowed = { from, to: this.value };
    if (kept.length && !isBlank(this.filterValue)) this.fire("itemchange");
  }

  /** Another part of the list can have an item of the same value: only one with another text has taken its place. */
  #offeredFor({ _: value, "_-display": text }: TagRow): ListItem | undefined {
    const isOwn = (item: ListItem) => text === undefined || this.#storedText(item) === text;
    const item = this.findRecordByValue(value, [(each) => isOwn(each) && this.#passesFilter(each)]);
    const own = this.findRecordByValue(value, [isOwn]);
    if (!item || !own || !this.#passesFilter(item)) return undefined;
    return isOwn(item) || !isOwn(own) ? item : undefined; // where none has the text any more, the list has given it a new one
  }

  #passesFilter(item: ListItem): boolean {
    return this.filterPickList ? this.isChosen(item) || this.isOffered(item) : this.isOffered(item);
  }
}

function isRow(choice: unknown): choice is TagRow {
  return isObject(choice) && "_" in choice;
}

/** The same for a list whose items form a tree. */
class TreeTag extends settings({ isTreeCombo: true, triggerOnClick: false }, Tag) {
  protected override pickerKey(event: KeyboardEvent): boolean {
    const { highlighted: item, takesBlank } = this.list ?? {};
    if (event.key !== " " || this.text || !item || takesBlank) return super.pickerKey(event);
    this.pick(item);
    return false;
  }
}

registerType("vexo-tagfield", Tag);
registerType("vexo-treetagfield", TreeTag);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-tagfield": typeof Tag;
    "vexo-treetagfield": typeof TreeTag;
  }
}
