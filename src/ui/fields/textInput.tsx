import {
  type ChangeEvent,
  type FormEvent,
  type InputHTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type TextareaHTMLAttributes,
  useRef,
} from "react";
import { isComposing } from "../isComposing";
import { inputProps } from "./FieldFrame";
import type { TextField } from "./TextField";

export type Input = HTMLInputElement | HTMLTextAreaElement;
type InputAttributes = InputHTMLAttributes<Input> & TextareaHTMLAttributes<Input>;

/** The native input of a text field, of one line or of several. */
export function textInput(field: TextField, more: InputAttributes = {}) {
  const props = { ...inputProps(field), ...textProps(field), ...more };
  if (!field.multiline) {
    const input = <NativeInput field={field} {...props} />;
    return field.growsInWidth ? widening(field, input) : input;
  }
  if (!field.grow || field.height) return <textarea {...props} />;

  // The same text lies unseen behind the input and gives it its height: the browser measures all of them at once.
  const { growMin, growMax } = field;
  const { growAppend, preventScrollbars } = field as unknown as GrowSettings;
  return (
    <div
      className="field-growing"
      style={{ minHeight: growMin - 2, maxHeight: growMax }}
      data-text={props.value + growAppend}
    >
      <textarea
        rows={1}
        {...props}
        style={{ ...props.style, overflow: preventScrollbars ? "hidden" : "auto" }}
      />
    </div>
  );
}

/**
 * The browser can undo what was typed only in the text that it was typed into. A field that puts another text in its place
 * once it is left, such as a formatted number, gets a new input.
 */
function NativeInput({ field, onChange, ...props }: InputAttributes & { field: TextField }) {
  const input = useRef<HTMLInputElement>(null);
  const drawn = useRef({ times: 0, isTypedInto: false });
  const isReplaced = !field.hasFocus && input.current?.value !== field.value;
  if (drawn.current.isTypedInto && isReplaced)
    drawn.current = { times: drawn.current.times + 1, isTypedInto: false };
  return (
    <input
      key={drawn.current.times}
      ref={input}
      type={field.inputType}
      onChange={(event) => {
        drawn.current.isTypedInto = true;
        onChange?.(event);
      }}
      {...props}
    />
  );
}

/** An input has no width of its own: the text behind it gives it one. */
function widening({ growMin, growMax, widestText }: TextField, input: ReactNode) {
  return (
    <div className="field-widening" style={{ minWidth: growMin, maxWidth: growMax }} data-text={widestText}>
      {input}
    </div>
  );
}

interface GrowSettings {
  growAppend: string;
  preventScrollbars: boolean;
}

function textProps(field: TextField) {
  const { isTypable } = field;
  return {
    inputMode: isTypable ? field.inputMode : ("none" as const),
    value: field.text,
    readOnly: !isTypable,
    autoComplete: field.autoComplete,
    autoCapitalize: field.enableAutocapitalize === false ? "none" : undefined,
    onChange: ({ currentTarget }: ChangeEvent<Input>) => {
      // While another window has the focus, the browser doesn't say which field of this one is typed into.
      if (!field.hasFocus && currentTarget === document.activeElement) field.enter();
      field.enterText(currentTarget.value);
    },
    onBeforeInput: (event: FormEvent<Input>) => {
      const { data } = event.nativeEvent as InputEvent;
      if (data?.length === 1 && !field.accepts(data)) event.preventDefault();
    },
    // A quick tap after a choice in another field is a double one: it would leave the chosen name selected, without a cursor here.
    onMouseDownCapture: ({ detail }: MouseEvent) => {
      if (detail > 1 && !field.hasFocus) getSelection()?.removeAllRanges();
    },
    onFocus: ({ currentTarget }: { currentTarget: Input }) => enterInput(field, currentTarget),
    onKeyDown: (event: KeyboardEvent<Input>) => {
      if (!isComposing(event.nativeEvent) && !field.keyDown(event.nativeEvent)) event.preventDefault();
    },
    onKeyUp: ({ nativeEvent }: KeyboardEvent<Input>) => {
      field.fire("keyup", nativeEvent);
    },
  };
}

/**
 * Some fields show another text once they have the focus, such as a number without its format. It is put in at
 * once: drawn later, it would drop the selection, and what is typed would be added to it.
 */
function enterInput(field: TextField, input: Input): void {
  if (field.hasFocus) return; // the user is back from another window or app, and goes on typing
  const { value } = input;
  field.enter();
  const isReplaced = field.text !== value;
  if (isReplaced) input.value = field.text;
  const isPressed = input.matches(":active");
  // A press into a text sets the cursor there.
  const isSelected = field.selectOnFocus || field.holdsName || (isReplaced && !(value && isPressed));
  if (!isSelected) return;
  input.select();
  if (isPressed) keepSelection();
}

/** When a press ends, the browser would set the cursor, and what is typed would be added to the text. */
export function keepSelection(): void {
  const ended = new AbortController();
  const end = (event: Event) => {
    event.preventDefault();
    ended.abort();
  };
  // It may end beside the field, or become a drag of the selected text.
  for (const name of ["mouseup", "dragend"])
    window.addEventListener(name, end, { capture: true, signal: ended.signal });
}
