/*
 * Ties a native input to a field, which holds the state: the input shows the field's text, and
 * keys, focus and changes go back to the field's own methods.
 */
import type { ChangeEvent, FormEvent, KeyboardEvent } from "react";
import type { TextField } from "./TextField";

type Input = HTMLInputElement | HTMLTextAreaElement;

/** What makes an input, of one line or several, that of a text field. */
export function textInputProps(field: TextField) {
  const { inputType, isTypable } = field;
  return {
    type: inputType,
    inputMode: isTypable ? field.inputMode : ("none" as const),
    value: field.text,
    readOnly: !isTypable,
    autoComplete: field.autoComplete,
    autoCapitalize: field.enableAutocapitalize === false ? "none" : undefined,
    onChange: ({ currentTarget }: ChangeEvent<Input>) => field.enterText(currentTarget.value),
    // Only a single character can be refused before it appears; longer or missing data isn't
    // checked here and arrives by `enterText`.
    onBeforeInput: (event: FormEvent<Input>) => {
      const { data } = event.nativeEvent as InputEvent;
      if (data?.length === 1 && !field.accepts(data)) event.preventDefault();
    },
    onFocus: ({ currentTarget }: { currentTarget: Input }) => {
      field.enter();
      if (field.selectOnFocus) currentTarget.select();
    },
    // A false from `keyDown` keeps the browser from acting on the key.
    onKeyDown: ({ nativeEvent }: KeyboardEvent<Input>) => {
      if (!field.keyDown(nativeEvent)) nativeEvent.preventDefault();
    },
    onKeyUp: ({ nativeEvent }: KeyboardEvent<Input>) => {
      field.fire("keyup", field, nativeEvent);
    },
  };
}
