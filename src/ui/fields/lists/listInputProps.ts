import type { ComboBox } from "../ComboBox";

/** What tells a screen reader that an input has a list, and which line the keyboard is at. */
export function listInputProps(field: ComboBox) {
  const { isExpanded, list } = field;
  const index = isExpanded && list ? list.highlightedIndex : -1;
  return {
    role: "combobox",
    "aria-expanded": isExpanded,
    "aria-controls": isExpanded ? `${field.id}-list` : undefined,
    "aria-activedescendant": index < 0 ? undefined : `${field.id}-${index}`,
    // Where nothing can be typed, the whole field opens the list.
    onClick: () => {
      if (!field.editable) field.onTriggerClick();
    },
  };
}
