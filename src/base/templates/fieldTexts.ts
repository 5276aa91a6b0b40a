import { removeKeyIndices } from "../text/strings";
import type { PageComponent } from "./PageComponent";
import { shownText } from "./shownText";
import { componentsByKey, walkPages } from "./walkPages";

/** Shows values by their data keys, as the form does: a tick as "Yes", a date in its field's format, a total like its column. */
export function fieldTexts(pages: readonly PageComponent[] = []): (key: string, value: unknown) => unknown {
  const fields = new Map([...componentsByKey(pages), ...columnsByTotal(pages)]);
  return (key, value) => {
    if (typeof value === "boolean") return value ? "Yes" : "No";
    const field = fields.get(removeKeyIndices(key));
    return field ? shownText(value, field) : value;
  };
}

function columnsByTotal(pages: readonly PageComponent[]): (readonly [string, PageComponent])[] {
  return walkPages(pages, (column, path) => {
    const { key, summaryType } = column;
    if (!summaryType || summaryType === "count") return undefined;
    return [`${path.slice(0, -1)}-${key}-${summaryType}`, column] as const;
  });
}
