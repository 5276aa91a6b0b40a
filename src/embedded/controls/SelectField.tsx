import type { ReactNode } from "react";
import type { ListItem } from "../../ui/fields/lists/items";
import { useTranslate } from "../translations/useTranslate";
import { ControlledField, type FieldProps } from "./ControlledField";
import "./controls.css";

/** One line of a list to choose from. */
export type Option<Value = string> = {
  value: Value;
  label: string;
  /** Drawn in place of the label. */
  content?: ReactNode;
  /** Only names a value that is chosen already. */
  hidden?: boolean;
};

interface Choice<Value> {
  options: readonly Option<Value>[];
  /** What the list says without options. */
  noOptionsText?: string;
}

/** Picks one option. Its value is the empty text while none is chosen; read-only, it shows a dash then. */
export function SelectField<Value extends string | number>(props: FieldProps<Value | ""> & Choice<Value>) {
  const { options, noOptionsText, value, onChange, placeholder, ...rest } = props;
  const drawValue = (chosen: unknown) => {
    const option = options.find((other) => other.value === chosen);
    return option?.content ?? <span className="ellipsis">{option?.label ?? String(chosen)}</span>;
  };
  return (
    <ControlledField<"combo", Value | null>
      type="combo"
      settings={{ ...useListOf(options, noOptionsText), editable: false, drawValue }}
      placeholder={rest.readOnly ? "-" : placeholder}
      value={value === "" ? null : value}
      onChange={(chosen) => onChange?.(chosen ?? "")}
      {...rest}
    />
  );
}

/** Picks several options, and names them in one line. */
export function MultiSelectField({
  options,
  noOptionsText,
  ...rest
}: FieldProps<readonly string[]> & Choice<string>) {
  const list = useListOf(options, noOptionsText);
  return (
    <ControlledField type="combo" settings={{ ...list, editable: false, multiSelect: true }} {...rest} />
  );
}

/** The settings with which a list field offers options. */
export function useListOf<Value>(options: readonly Option<Value>[], noOptionsText?: string) {
  const { t } = useTranslate();
  return {
    items: options,
    valueField: "value",
    displayField: "label",
    forceSelection: true,
    itemFilter: isOffered,
    drawItem: contentOf,
    noItemsText: noOptionsText ?? t("fields.no-options"),
  };
}

const isOffered = (item: ListItem) => !(item as Option).hidden;
const contentOf = (item: ListItem) => (item as Option).content;
