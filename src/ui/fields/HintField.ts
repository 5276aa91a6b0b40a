import { clock } from "../../base/dates/clock";
import { Delay } from "../../base/dates/Delay";
import { optional, registerType, settings } from "../Component";
import { type ItemStore, type ListItem, valueIn } from "./lists/items";
import { OpenList } from "./lists/OpenList";
import { PickerField } from "./PickerField";
import { growing } from "./TextArea";

const hintSettings = {
  ...growing,
  /** What can be offered, as plain data or as a live store of records. */
  items: [] as readonly ListItem[],
  store: optional<ItemStore>(),
  /** The member of an item that is offered and inserted. */
  displayField: "t",
  /** So many characters of a word must be typed before anything is offered for it. */
  minCharMatch: 1,
  hideTrigger: true,
  matchFieldWidth: false,
};

/** Keys after which something else may fit. Keyboards on the screen don't say which key it was. */
const typing = new Set(["Shift", "Backspace", "Delete", "Dead", "Process", "Unidentified"]);
const PAUSE = 300;

/** Text of several lines that offers to complete the word at the caret. */
export class HintField extends settings(hintSettings, PickerField) {
  /** What is offered, while there is anything. */
  list: OpenList | undefined;
  readonly #delay = new Delay();
  #lookedAt = Number.NEGATIVE_INFINITY;

  override init(): void {
    super.init();
    this.on("keyup", (_, { key }) => this.#keyUp(key));
  }

  get allItems(): readonly ListItem[] {
    return this.store ? this.store.records : this.items;
  }

  readonly itemText = (item: ListItem): string => String(valueIn(item, this.displayField) ?? "");

  /** A word that stands there already isn't offered for itself. */
  isOffered(item: ListItem): boolean {
    return this.itemText(item).length > (this.list?.query.length ?? 0);
  }

  isChosen(): boolean {
    return false;
  }

  /** Puts an item's text in the place of the word that is being typed. */
  choose(item: ListItem): void {
    const { caret, text } = this;
    const start = caret - this.word.length;
    const chosen = this.itemText(item);
    // Changed in the input first: it keeps its caret when it is given the text that it has.
    this.inputElement?.setRangeText(chosen, start, caret, "end");
    this.enterText(text.slice(0, start) + chosen + text.slice(caret));
    this.flush();
    this.collapse();
  }

  /** Where the user is typing, as a place in the text. */
  get caret(): number {
    return this.inputElement?.selectionStart ?? this.text.length;
  }

  /** What has been typed of the word at the caret. */
  get word(): string {
    return /\S*$/.exec(this.text.slice(0, this.caret))?.[0] ?? "";
  }

  override collapse(): void {
    this.#delay.cancel();
    super.collapse();
    this.list = undefined;
  }

  protected override get opensByKey(): boolean {
    return false;
  }

  protected override pickerKey(event: KeyboardEvent): boolean {
    const { list } = this;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) list?.move(step);
    else if (event.key === "Enter" && list?.highlighted) this.choose(list.highlighted);
    else return super.pickerKey(event);
    return false;
  }

  /** While keys follow one another fast, only some of them are looked at, and always the last one. */
  #keyUp(key: string): void {
    if (key === "ArrowDown" || key === "ArrowUp") return; // they walk through the list
    this.#delay.cancel();
    const look = () => {
      this.#lookedAt = clock.now();
      this.#offer(key);
    };
    const rest = this.#lookedAt + PAUSE - clock.now();
    if (rest > 0) this.#delay.start(look, rest);
    else look();
  }

  #offer(key: string): void {
    if (!this.hasFocus || !(key.length === 1 || typing.has(key))) {
      this.collapse();
      return;
    }
    const { word } = this;
    const isAtNewWord = !word && this.caret === this.text.length;
    this.list ??= new OpenList(this, false);
    this.list.search(word);
    const isEnough = isAtNewWord || word.length >= this.minCharMatch;
    if (isEnough && this.list.rows.length) this.expand();
    else this.collapse();
  }
}

registerType("vexo-hintfield", HintField);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-hintfield": typeof HintField;
  }
}
