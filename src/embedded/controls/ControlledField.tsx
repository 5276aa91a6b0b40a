import { compareStructural } from "mobx";
import { useLayoutEffect, useState } from "react";
import type { ComponentTypes, SettingsOf } from "../../ui/Component";
import type { BaseField } from "../../ui/fields/BaseField";
import { Field } from "../../ui/fields/Field";

/** What all fields of the embedded pages take. Their owner holds the value, and judges it. */
export interface FieldProps<Value> {
  label?: string;
  /** Names a field that has no label. */
  ariaLabel?: string;
  placeholder?: string;
  value: Value;
  /** Called for the user's changes only. */
  onChange?: (value: Value) => void;
  error?: string;
  readOnly?: boolean;
  autoFocus?: boolean;
}

interface ControlledFieldProps<Type extends keyof ComponentTypes, Value> extends FieldProps<Value> {
  type: Type;
  settings?: SettingsOf<Type>;
}

/** One of the application's fields, showing the value and the error that it is given. */
export function ControlledField<Type extends keyof ComponentTypes, Value>(
  props: ControlledFieldProps<Type, Value>,
) {
  const { type, settings, placeholder, error, onChange, ...rest } = props;
  const [field, setField] = useState<BaseField>();
  useShownError(field, error);
  return (
    <Field<keyof ComponentTypes>
      type={type}
      emptyText={placeholder}
      checkChangeBuffer={0}
      {...settings}
      {...rest}
      field={setField}
      onChange={(value: Value) => compareStructural(value, props.value) || onChange?.(value)}
    />
  );
}

/** Makes a field show this error, or none, in place of what it would find itself. */
export function useShownError(field: BaseField | undefined, error: string | undefined): void {
  useLayoutEffect(() => {
    field?.set({ validator: () => error, invalidText: error });
    field?.showErrors(error ? [error] : []);
  }, [field, error]);
}
