import { tryParseJson } from "../text/tryParseJson";
import { NOT_DETECTED } from "./controlTypes";
import { drawingNotes } from "./fieldMedia";
import type { KeyMapRow } from "./KeyMapRow";
import { readNotes, textOfNotes } from "./noteList";
import type { PageComponent } from "./PageComponent";
import { chosenLabels } from "./radioButtons";
import { componentsByKey } from "./walkPages";

const TEST_VALUE = /\.samples\._$/;

interface StoredPages {
  readonly keyMap: readonly KeyMapRow[];
  readonly pages?: readonly PageComponent[];
}

/** What some controls store as JSON, a sign or a name: returns it as people read it, by its key without row indices. */
export function storedTexts({ keyMap, pages = [] }: StoredPages): (key: string, value: unknown) => unknown {
  const notes = drawingNotes(keyMap);
  const fields = componentsByKey(pages);
  const labelOf = chosenLabels(pages);
  return (key, value) => {
    const label = labelOf(key, value);
    if (label) return label;
    if (notes.has(key)) {
      const list = tryParseJson(String(value));
      return Array.isArray(list) ? textOfNotes(readNotes(list)) : value;
    }
    if (fields.get(key)?.xtype === "flextable") return textOfCells(value);
    const isNone = value === NOT_DETECTED && TEST_VALUE.test(key);
    return isNone && fields.get(key.replace(TEST_VALUE, ""))?.xtype === "chemicaltesttable" ? "ND" : value;
  };
}

/** A free-form sheet stores its cells as one text: the JSON of its rows. */
export function cellsIn(value: unknown): string[][] {
  const rows = tryParseJson(String(value));
  if (!Array.isArray(rows)) return [];
  return rows.map((row) => (Array.isArray(row) ? row.map((cell) => String(cell ?? "")) : []));
}

/** Its rows stand in lines. */
function textOfCells(value: unknown): unknown {
  const rows = cellsIn(value);
  return rows.length ? rows.map((cells) => cells.join(" | ")).join("\n") : value;
}
