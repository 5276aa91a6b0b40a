import { tryParseJson } from "../text/tryParseJson";
import { NOT_DETECTED } from "./controlTypes";
import { drawingNotes } from "./fieldMedia";
import type { KeyMapRow } from "./KeyMapRow";
import { readNotes, textOfNotes } from "./noteList";
import type { PageComponent } from "./PageComponent";
import { walkPages } from "./walkPages";

interface StoredPages {
  readonly keyMap: readonly KeyMapRow[];
  readonly pages?: readonly PageComponent[];
}

/** What some controls store as JSON or as a sign: returns it as people read it, by its key without row indices. */
export function storedTexts({ keyMap, pages = [] }: StoredPages): (key: string, value: unknown) => unknown {
  const notes = drawingNotes(keyMap);
  const kinds = new Map(
    walkPages(pages, ({ xtype }, _path, _names, id): [string, string] | undefined => {
      if (id && xtype === "chemicaltesttable") return [`${id}.samples._`, xtype];
      return id && xtype === "flextable" ? [id, xtype] : undefined;
    }),
  );
  return (key, value) => {
    if (notes.has(key)) {
      const list = tryParseJson(String(value));
      return Array.isArray(list) ? textOfNotes(readNotes(list)) : value;
    }
    const kind = kinds.get(key);
    if (kind === "flextable") return textOfCells(value);
    return kind && value === NOT_DETECTED ? "ND" : value;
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
