import { classNames } from "../../classNames";
import type { ComboBox } from "../ComboBox";

/** How a field looks that is filled by a search window only. */
export function lookupClass({ isLookup, isTypedInCell }: ComboBox): string | undefined {
  return classNames(isLookup && "vexo-lookup-field", isTypedInCell && "vexo-lookup-field__editor");
}
