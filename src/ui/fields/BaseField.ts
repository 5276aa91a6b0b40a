import { compareStructural } from "mobx";
import { Delay } from "../../base/dates/Delay";
import { isEmpty } from "../../base/values/isEmpty";
import { Component, type ComponentEvents, optional, type Settings, settings } from "../Component";
import type { ConditionalRules } from "../components/ConditionalRules";
import { opening } from "../gestures/opening";
import { glyphOf } from "../icons";
import { windowStack } from "../windows/WindowStack";
import type { FieldButton } from "./FieldButton";

/** Where a field says what is wrong with it: in a tip, under itself, or nowhere. */
export type MessageTarget = "qtip" | "under" | "none";

const fieldSettings = {
  value: undefined as unknown,
  /** By this name, browsers know what to fill in. */
  name: optional<string>(),

  /** May hold markup. */
  fieldLabel: optional<string>(),
  labelAlign: "left" as "left" | "top",
  /** In pixels. A negative one gives the input this width instead. */
  labelWidth: 100,
  labelSeparator: "",
  labelStyle: optional<Readonly<Settings> | string>(),
  fieldStyle: optional<Readonly<Settings> | string>(),
  /** Marks the label of a field that has a tip: a question mark of the icon font. */
  tooltipFieldLabelSuffix: ` ${glyphOf("circle-question")}`,
  emptyText: optional<string>(),
  /** Names a field that has no label, for those who can't see it. */
  ariaLabel: optional<string>(),
  /** What others see around the field that says what it is for. */
  ariaDescription: optional<string>(),
  autoFocus: false,

  allowBlank: true,
  blankText: "Required",
  /** Returns what is wrong with a value, or nothing. */
  validator: optional<(value: unknown) => string | undefined>(),
  /** Shown in place of whatever is wrong. */
  invalidText: optional<string>(),
  validateOnFocusLeave: true,
  validateOnChange: false,
  msgTarget: "qtip" as MessageTarget,

  /** How long typing must pause before it counts as a change, in milliseconds. */
  checkChangeBuffer: 300,
  /** Read-only from the first change on that leaves it with a right value. What the user changes counts on leaving. */
  lockOnChange: false,
  /** Shows a button that empties the field while it holds something. */
  clearable: false,

  // State, kept with the settings so that one observable serves both.
  /** What the user has typed, until the field has taken it over. */
  typedText: optional<string>(),
  /** A text that was given and stands for no value of this field. It is seen until something else is entered. */
  unreadText: optional<string>(),
  hasFocus: false,
  activeErrors: [] as readonly string[],
  /** The field has locked itself, for as long as it holds a value. */
  isFinal: false,
};

export interface FieldEvents extends ComponentEvents {
  change: [value: unknown, before: unknown];
  focus: [];
  blur: [];
  /** The user has emptied the field by its button. */
  reset: [];
  keydown: [event: KeyboardEvent];
  keyup: [event: KeyboardEvent];
  /** A key that enters no character. */
  specialkey: [event: KeyboardEvent];
  /** The user has picked something, where there is something to pick. */
  select: [picked: unknown];
}

/** Base of all fields: the value, how it is typed, checked and put back. It works undrawn. */
export class BaseField extends settings(fieldSettings, Component) {
  declare readonly emits: FieldEvents;

  static override readonly isFormField: boolean = true;

  /** What the field held when it was last loaded or saved. */
  originalValue: unknown;
  readonly #pause = new Delay();
  /** What the user has begun to type over. */
  #typedOver: { text: string; value: unknown } | undefined;
  /** The value was entered, and not only proposed or loaded. */
  #isEntered = false;
  #isOffered = false;

  override init(): void {
    const given = this.value;
    const value = this.readValue(given);
    this.write("value", value);
    this.write("unreadText", unreadIn(given, value));
    this.originalValue = value;
    super.init();
    if (value && this.typedText === undefined) this.#lockIfRight();
  }

  getValue(): unknown {
    return this.value;
  }

  /** The one way in which a value gets into the field, whoever gives it. */
  setValue(given: unknown): void {
    if (this.isLocked("value")) return;
    const value = this.readValue(given);
    const differs = !this.isSame(value, this.value);
    // A value that comes back from where it was reported must not take what is being typed: "1." is 1 already.
    if (differs || !(this.hasFocus || this.#pause.isPending)) this.forgetText();
    if (differs) this.#change(value);
    this.unreadText = unreadIn(given, value);
    if (differs && !this.hasFocus) this.#lockIfRight();
  }

  override get isReadOnly(): boolean {
    return this.isFinal || super.isReadOnly;
  }

  /** What the input shows. */
  get text(): string {
    return this.typedText ?? (this.isEmpty ? this.unreadText : undefined) ?? this.valueToRaw(this.value);
  }

  /** Takes the text as the user types it. It counts as a change after a pause, or when the field is left. */
  enterText(text: string): void {
    if (this.isReadOnly || this.isDisabled) return;
    if (this.typedText === undefined) this.#typedOver = { text: this.text, value: this.value };
    this.typedText = text;
    if (this.checkChangeBuffer) this.#pause.start(() => this.#takeText(), this.checkChangeBuffer);
    else this.#takeText(); // a timer would come after the next key
  }

  /** Whether what is typed names something: half a name is no choice yet. */
  get takesNames(): boolean {
    return false;
  }

  /** The user has typed something, and may go on. */
  get isTypedIn(): boolean {
    return this.hasFocus && this.typedText !== undefined;
  }

  /** What was typed has been taken back: the text is the one that was there before. */
  get isTypedBack(): boolean {
    return this.typedText !== undefined && this.typedText === this.#typedOver?.text;
  }

  /** What was typed and the field has yet to take: it stands for no value and is to be mended, or typing goes on. */
  get openText(): string | undefined {
    return this.isTaken ? undefined : this.typedText;
  }

  /** Takes a text that was open when the field was last there. */
  retype(text: string): void {
    this.forgetText();
    this.enterText(text);
    this.#isEntered = true;
    this.flush();
    this.#check();
    if (this.openText === undefined) this.forgetText();
  }

  override flush(): void {
    if (this.#pause.isPending) this.#takeText();
  }

  /** A text that stands for no value leaves the one that it was typed over. */
  #takeText(): void {
    this.#pause.cancel();
    const replacesUnread = this.unreadText !== undefined && !this.typedError;
    this.#change(this.typedError ? this.valueTypedOver : this.readTyped(), replacesUnread);
    if (this.validateOnChange || this.activeErrors.length) this.showErrors(this.getErrors());
  }

  /** Takes a text from a spreadsheet. False, and the value stays, when it stands for none of this field's. */
  paste(text: string): boolean {
    const value = this.valueOfPasted(text);
    if (isEmpty(value) && text.trim()) return false;
    this.setValue(value);
    return true;
  }

  /** What a pasted text stands for in this field. */
  valueOfPasted(text: string): unknown {
    return this.readValue(this.readPasted(text));
  }

  /** Why the field would refuse to hold a value of its kind; nothing when it wouldn't. */
  refusalOf(_value: unknown): string | undefined {
    return undefined;
  }

  /** The field has got the focus. */
  enter(): void {
    if (this.hasFocus) return;
    this.hasFocus = true;
    this.fire("focus");
  }

  /** The focus has left the field with everything that belongs to it. */
  leave(): void {
    if (!this.hasFocus) return;
    this.finishTyping();
    this.hasFocus = false;
    this.#settle();
    const isPassed = !this.#isOffered || this.isEdited;
    this.#isOffered = false;
    if (this.validateOnFocusLeave && isPassed) this.validate();
    this.fire("blur");
  }

  /** A key is pressed in the field. False: the browser does nothing more with it. */
  keyDown(event: KeyboardEvent): boolean {
    if (event.key === "Enter" && !this.isPicking) this.flush();
    const goesOn = this.fire("keydown", event);
    return (event.key.length === 1 || this.fire("specialkey", event)) && goesOn;
  }

  focus(): void {
    this.inputElement?.focus();
  }

  /**
   * Gives the field the focus before anybody has asked for it, unless the user is elsewhere by now. Who leaves it then hasn't left
   * it empty.
   */
  offerFocus(): void {
    const { inputElement } = this;
    if (!opening.done() || !inputElement || this.hasFocus || isTyping()) return;
    this.#isOffered = true;
    windowStack.focus(inputElement);
  }

  get inputElement(): HTMLInputElement | HTMLTextAreaElement | undefined {
    return this.element?.querySelector<HTMLInputElement>("input, textarea") ?? undefined;
  }

  get isEmpty(): boolean {
    return isEmpty(this.value);
  }

  /** The user empties the field by its button. */
  clear(): void {
    this.forgetText();
    this.setValue(undefined);
    this.fire("reset");
    this.focus();
  }

  /** The user accepts what the empty field proposes, if it does. */
  takeProposal(): void {}

  /** What is wrong with the field now, whether it is shown or not. */
  getErrors(): string[] {
    const errors = this.findErrors();
    return errors.length && this.invalidText ? [this.invalidText] : errors;
  }

  isValid(): boolean {
    return this.isDisabled || !this.getErrors().length;
  }

  /** Checks the field and shows what is wrong. A disabled one counts as valid and stays as it looks. */
  validate(): boolean {
    this.finishTyping();
    if (!this.hasFocus) this.#settle();
    return this.#check();
  }

  /** Shows errors that others have found, or none. */
  showErrors(errors: readonly string[]): void {
    const wasValid = !this.activeErrors.length;
    if (wasValid && !errors.length) return;
    this.activeErrors = errors;
    if (wasValid !== !errors.length) this.fire("validitychange", !errors.length);
  }

  /** Whether the value differs from what was loaded or saved. */
  get isDirty(): boolean {
    return !this.isDisabled && !this.isSame(this.value, this.originalValue);
  }

  /** Whether something else was entered than was loaded or saved, also a text that stands for no value. */
  get isEdited(): boolean {
    return this.isDirty || this.typedError !== undefined;
  }

  /** What the field holds now counts as loaded or saved. */
  commit(): void {
    this.originalValue = this.value;
  }

  /** Puts back what was loaded or saved. */
  reset(): void {
    this.forgetText();
    this.setValue(this.originalValue);
    this.showErrors([]);
  }

  /** The buttons at the end of the input, in their order. Fields with a list or a picker add theirs. */
  get buttons(): readonly FieldButton[] {
    return this.clearable && !this.isEmpty && !this.isReadOnly ? [clearButton] : [];
  }

  /** Enter takes what is highlighted, not what was typed. */
  protected get isPicking(): boolean {
    return false;
  }

  /** Turns what was given into a value of this kind of field. */
  protected readValue(given: unknown): unknown {
    return given ?? null;
  }

  /** A field that goes from the page has no focus any more, and the browser doesn't say so. */
  protected override undrawn(): void {
    this.leave();
  }

  /** Gives the field a value that the user hasn't chosen, and may still correct. */
  protected propose(value: unknown): void {
    this.setValue(value);
    this.#isEntered = false;
  }

  /** What was typed counts as it is: the field is left, or checked. */
  protected finishTyping(): void {
    this.flush();
  }

  /**
   * Whether finishing would make nothing more of what was typed. Until then, the text is kept beside the value: a page that is
   * loaded anew enters it again.
   */
  protected get isTaken(): boolean {
    return !(this.typedError || this.#pause.isPending || this.lockOnChange);
  }

  /** What the field held when typing began. */
  protected get valueTypedOver(): unknown {
    return this.#typedOver?.value;
  }

  /** What the typed text stands for. */
  protected readTyped(): unknown {
    return this.isTypedBack ? this.valueTypedOver : this.rawToValue(this.typedText ?? "");
  }

  /** What was wrong only by the former rules is no error any more. */
  protected override rulesChanged(rules: ConditionalRules): void {
    super.rulesChanged(rules);
    if (this.activeErrors.length) this.showErrors(this.getErrors());
  }

  /** Called before listeners are notified of a new value. */
  protected valueChanged(): void {}

  protected readPasted(text: string): unknown {
    return text;
  }

  protected isSame(one: unknown, other: unknown): boolean {
    return compareStructural(one, other);
  }

  /** The text that stands for a value. */
  protected valueToRaw(value: unknown): string {
    return value === undefined || value === null ? "" : String(value);
  }

  protected rawToValue(text: string): unknown {
    return text;
  }

  /** Why what was typed stands for no value. */
  protected get typedError(): string | undefined {
    const { typedText } = this;
    return typedText && typedText !== this.unreadText ? this.textError(typedText) : undefined;
  }

  /** Why a typed text stands for no value. */
  protected textError(_text: string): string | undefined {
    return undefined;
  }

  protected findErrors(): string[] {
    if (this.typedError) return [this.typedError];
    if (!this.allowBlank && (this.isEmpty || !String(this.value).trim())) return [this.blankText];
    const error = this.validator?.(this.value) ?? (this.isEmpty ? undefined : this.refusalOf(this.value));
    return error ? [error] : [];
  }

  protected forgetText(): void {
    this.#pause.cancel();
    this.typedText = undefined;
  }

  protected override write(name: string, value: unknown): void {
    if (name === "value" && this.isReady) this.setValue(value);
    else super.write(name, value);
  }

  /** Nobody is typing any more. */
  #settle(): void {
    if (this.typedText !== undefined && !this.typedError) {
      if (this.typedText !== this.unreadText) this.unreadText = undefined;
      this.forgetText();
    }
    if (this.#isEntered) this.#lockIfRight();
  }

  #check(): boolean {
    if (this.isDisabled) return true;
    this.showErrors(this.getErrors());
    return !this.activeErrors.length;
  }

  #lockIfRight(): void {
    if (this.lockOnChange && !this.isEmpty && this.isValid()) this.isFinal = true;
  }

  /** @param replacesUnread it can take the place of the text that stands for no value, or be that text again */
  #change(value: unknown, replacesUnread = false): void {
    const before = this.value;
    if (this.isSame(value, before) && !replacesUnread) return;
    super.write("value", value);
    this.#isEntered = true;
    if (this.isEmpty) this.isFinal = false;
    this.valueChanged();
    if (this.validateOnChange || this.activeErrors.length) this.showErrors(this.getErrors());
    const isUnread = replacesUnread && this.typedText === this.unreadText;
    this.fire("change", isUnread ? this.unreadText : value, before);
  }
}

/** The user is typing somewhere, such as in a chat. */
function isTyping(): boolean {
  const focused = document.activeElement;
  return (
    focused?.matches("input:read-write, textarea:read-write, [contenteditable]") === true &&
    !focused.closest("[inert]")
  );
}

function unreadIn(given: unknown, value: unknown): string | undefined {
  return value === null && typeof given === "string" && given.trim() ? given : undefined;
}

const clearButton: FieldButton = {
  id: "clear",
  glyph: "xmark",
  label: "Clear",
  press: (field) => field.clear(),
};
