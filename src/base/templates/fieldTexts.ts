import { removeKeyIndices } from "../text/strings";
import type { PageComponent } from "./PageComponent";
import { shownText } from "./shownText";
import { walkPages } from "./walkPages";

/** Shows values by their data keys, as the form does: a tick as "Yes", a date in its field's format. */
export function fieldTexts(pages: readonly PageComponent[] = []): (key: string, value: unknown) => unknown {
  const fields = new Map(
    walkPages(pages, (field, _path, _names, key) => (key ? ([key, field] as const) : undefined)),
  );
  return (key, value) => {
    if (typeof value === "boolean") return value ? "Yes" : "No";
    const field = fields.get(removeKeyIndices(key));
    return field ? shownText(value, field) : value;
  };
}
