import type { ComboBox } from "../ComboBox";
import { BoundList } from "./BoundList";

/** The list of a field, where it is open. */
export function openListOf(field: ComboBox) {
  return field.isExpanded && field.list && <BoundList field={field} list={field.list} />;
}
