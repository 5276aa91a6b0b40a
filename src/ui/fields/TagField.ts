import type { ReactNode } from "react";
import { readTabSeparated } from "../../base/text/readTabSeparated";
import { optional, registerType, settings } from "../Component";
import { ComboBox } from "./ComboBox";
import type { ListItem } from "./lists/items";

const tagSettings = {
  multiSelect: true,
  /** Chosen items leave the list. */
  filterPickList: false,
  /** Typed text becomes a tag of its own, on Enter or when the field is left. */
  createNewOnEnter: false,
  createNewOnBlur: false,
  /** Which texts can be tags of their own, such as addresses: another one means the item that only it matches. */
  isOwnTag: optional<(text: string) => boolean>(),
  /** Parts a text in which several tags are typed at once. */
  splitTyped: optional<(text: string) => readonly string[]>(),
  /** The tags hide their texts, as a password does. Equal ones are meant: a domain can be called like its user. */
  masksTags: false,
  triggerOnClick: true,
  /** Draws what a tag holds; its text when not given. */
  drawTag: optional<(value: unknown) => ReactNode>(),
  /** More tags than these are only counted. */
  maxTags: Number.POSITIVE_INFINITY,
  hideTagDeleteButton: false,
};

/** Picks several values, each shown as a tag that can be taken away. Its value is their list. */
export class TagField extends settings(tagSettings, ComboBox) {
  /** Only what is being typed: the chosen values are tags. */
  override get text(): string {
    return this.typedText ?? "";
  }

  override isOffered(item: ListItem): boolean {
    return super.isOffered(item) && !(this.filterPickList && this.isChosen(item));
  }

  /** The user takes a tag away. */
  removeTag(place: number): void {
    if (this.isReadOnly || this.isDisabled) return;
    this.setValue(this.valueWith(this.chosen.filter((_, index) => index !== place)));
  }

  /** Of several lines or cells, as spreadsheets copy them, each is a tag. False: the input takes the text as it is. */
  pasteTags(pasted: string): boolean {
    const texts = readTabSeparated(pasted).flat().filter(isSeen);
    if (texts.length < 2 || !this.#countsOnLeaving || this.isReadOnly || this.isDisabled) return false;
    this.#add([this.text, ...texts]);
    return true;
  }

  override textOf(value: unknown): string {
    return this.masksTags ? "*****" : super.textOf(value);
  }

  override keyDown(event: KeyboardEvent): boolean {
    const { key } = event;
    // Held down, the key takes away what was typed, and ends there.
    const takesTag = key === "Backspace" && !event.repeat && !this.text && this.chosen.length > 0;
    if (takesTag) this.removeTag(this.chosen.length - 1);
    const isOpenChoice = this.isExpanded && this.list?.highlighted;
    if (key === "Enter" && this.createNewOnEnter && this.text && !isOpenChoice) {
      this.#add([this.text]);
      return false;
    }
    return super.keyDown(event);
  }

  protected override pickerKey(event: KeyboardEvent): boolean {
    // In the list of the plain tag field, Enter chooses nothing, unless it is the key that makes tags.
    const isIdle = this.type === "tagfield" && !this.createNewOnEnter;
    return event.key === "Enter" && isIdle ? false : super.pickerKey(event);
  }

  protected override get takesAnyText(): boolean {
    return this.createNewOnBlur;
  }

  protected override canBeValue(text: string): boolean {
    return super.canBeValue(text) && (this.isOwnTag?.(text) ?? true);
  }

  protected override queryIn(text: string): string {
    return text;
  }

  protected override get isTaken(): boolean {
    return super.isTaken && !(this.#countsOnLeaving && this.#read([this.text]).values.length);
  }

  protected override finishTyping(): void {
    if (this.#countsOnLeaving && this.text) this.#add([this.text]);
    super.finishTyping();
  }

  /** What is typed looks for items. It changes nothing by itself. */
  protected override rawToValue(): unknown {
    return this.value;
  }

  /** Where only the list counts, the text can still name one of its items. */
  get #countsOnLeaving(): boolean {
    return this.createNewOnBlur || this.forceSelection;
  }

  /** Adds what the texts stand for. What stands for nothing is still to be mended. */
  #add(texts: readonly string[]): void {
    const { values, unread } = this.#read(texts);
    this.forgetText();
    if (values.length) {
      const chosen = [...this.chosen, ...values];
      this.setValue(this.valueWith(this.masksTags ? chosen : [...new Set(chosen)]));
      this.collapse();
    }
    if (unread.length) this.typedText = unread.join(this.delimiter);
  }

  #read(texts: readonly string[]): { values: unknown[]; unread: string[] } {
    const parts = texts.flatMap((text) => this.#partsOf(text)).map((text) => text.trim());
    const read = parts.filter(isSeen).map((text) => ({ text, value: this.#valueFor(text) }));
    return {
      values: read.map(({ value }) => value).filter((value) => value !== undefined),
      unread: read.filter(({ value }) => value === undefined).map(({ text }) => text),
    };
  }

  /** Where only the list counts, commas part its items, unless one of them has them in its text. */
  #partsOf(text: string): readonly string[] {
    if (this.splitTyped) return this.splitTyped(text);
    return this.#valueFor(text) === undefined ? text.split(this.delimiter.trim()) : [text];
  }

  #valueFor(text: string): unknown {
    const own = this.chosen.find((value) => this.textOf(value) === text);
    if (own !== undefined) return own;
    const item = this.findRecordByDisplay(text) ?? this.itemMeantBy(text);
    if (item) return this.itemValue(item);
    return this.forceSelection ? undefined : text;
  }
}

function isSeen(text: string): boolean {
  return text.trim() !== "";
}

registerType("tagfield", TagField);

declare module "../components/types" {
  interface ComponentTypes {
    tagfield: typeof TagField;
  }
}
