import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import {
  type ComponentOf,
  type ComponentTypes,
  createStored,
  type Settings,
  type SettingsOf,
} from "../Component";
import { ComponentView } from "../components/ComponentView";
import type { BaseField } from "./BaseField";
import { bindField } from "./bindField";
import type { FieldForm } from "./FieldForm";
import "./TextArea";
import "./TextFieldView";

/** The form that the fields within belong to: `<FormOfFields value={form}>`. */
export const FormOfFields = createContext<FieldForm | undefined>(undefined);

/** A member of a record, a model or a controller that a field shows and changes. */
export type Binding<Model extends object> = readonly [model: Model, member: keyof Model & string];

type FieldProps<Type extends keyof ComponentTypes, Model extends object> = SettingsOf<Type> & {
  type: Type;
  label?: string;
  bind?: Binding<Model>;
  onChange?: (value: never, field: BaseField) => void;
  /** Hands over the field itself, to be checked or put back by code. */
  field?: (field: ComponentOf<Type> & BaseField) => void;
};

/** A field in a window or on a screen: any registered type, tied to a value in one attribute. */
export function Field<Type extends keyof ComponentTypes, Model extends object = object>(
  props: FieldProps<Type, Model>,
): ReactNode {
  const { type, label, bind, onChange, field: hand, ...given } = props;
  const settings: Settings = { ...given, fieldLabel: label };
  const form = useContext(FormOfFields);
  const [field] = useState(() => {
    const value = bind ? Reflect.get(...bind) : settings.value;
    // The press that sends a form leaves its field first: what was typed there must not be gone when it is checked.
    const all = { ...defaultsInWindows, refusesUnlisted: form !== undefined, ...settings, value };
    return createStored(type, all) as ComponentOf<Type> & BaseField;
  });
  useSettings(field, settings);

  useLayoutEffect(() => form?.add(field), [form, field]);

  const heard = useRef(onChange);
  heard.current = onChange;
  useEffect(() => field.on("change", (_, value) => heard.current?.(value as never, field)), [field]);

  const [model, member] = bind ?? [];
  useLayoutEffect(() => {
    if (!model || member === undefined) return;
    const end = bindField(field, model, member);
    return () => {
      field.flush();
      end();
    };
  }, [field, model, member]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the field is handed over once
  useLayoutEffect(() => hand?.(field), [field]);
  useLayoutEffect(() => {
    if (field.autoFocus) queueMicrotask(() => field.offerFocus()); // its window opens only after it
  }, [field]);
  return <ComponentView component={field} />;
}

const defaultsInWindows = { msgTarget: "under", labelAlign: "top" };

/** Hands changed attributes on to the field. */
function useSettings(field: BaseField, settings: Settings): void {
  const before = useRef(settings);
  useLayoutEffect(() => {
    const names = new Set([...Object.keys(before.current), ...Object.keys(settings)]);
    const changed = [...names].filter((name) => !Object.is(before.current[name], settings[name]));
    before.current = settings;
    if (changed.length) field.set(Object.fromEntries(changed.map((name) => [name, settings[name]])));
  });
}
