import type { ComboBox } from "../ComboBox";

/** What tells a screen reader that an input has a list, and which line the keyboard is at. */
export function listInputProps(field: ComboBox) {
  const { isExpanded, list, isLookup, isTypedInCell, editable } = field;
  const index = isExpanded && list ? list.highlightedIndex : -1;
  return {
    role: "combobox",
    "aria-expanded": isExpanded,
    "aria-controls": isExpanded ? `${field.id}-list` : undefined,
    "aria-activedescendant": index < 0 ? undefined : `${field.id}-${index}`,
    placeholder: isTypedInCell || (isLookup && field.isReadOnly) ? undefined : field.emptyText,
    // Where nothing can be typed, the whole field opens the list or the search.
    onClick: () => {
      if (!editable || (isLookup && !isTypedInCell)) field.onTriggerClick();
    },
  };
}
