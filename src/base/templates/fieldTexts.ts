import { removeKeyIndices } from "../text/strings";
import type { PageComponent } from "./PageComponent";
import { shownText } from "./shownText";
import { componentsByKey } from "./walkPages";

/** Shows values by their data keys, as the form does: a tick as "Yes", a date in its field's format. */
export function fieldTexts(pages: readonly PageComponent[] = []): (key: string, value: unknown) => unknown {
  const fields = componentsByKey(pages);
  return (key, value) => {
    if (typeof value === "boolean") return value ? "Yes" : "No";
    const field = fields.get(removeKeyIndices(key));
    return field ? shownText(value, field) : value;
  };
}
