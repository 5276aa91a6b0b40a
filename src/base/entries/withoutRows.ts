/*
 * Takes rows out of a document's values, files and row names, working on copies of what it
 * changes. The paths are grouped by the part they lie in, and each part gets one mapping from old
 * to new places, which all three follow so that they stay in step.
 */
import { groupBy } from "../values/groupBy";
import type { DataEntry } from "./DataEntry";
import { DataIndex } from "./DataIndex";
import { rowUnder } from "./dataKeys";
import { moveRowNames, namedPath, type RowNames } from "./rowNames";

interface Content {
  readonly data: readonly DataEntry[];
  readonly files: readonly { key: string }[];
  readonly rowNames?: RowNames;
}

/** A document without some of its rows, which are given by their paths: those behind them move up. */
export function withoutRows<C extends Content>(content: C, rows: readonly string[]): C {
  if (!rows.length) return content;
  const index = new DataIndex(content.data.map((entry) => ({ ...entry })));
  const rowNames = structuredClone(content.rowNames ?? {});
  let files = [...content.files];
  const byPart = groupBy(rows, (row) => row.slice(0, row.lastIndexOf(".", row.length - 2) + 1));
  // What lies in rows has to move before these do.
  for (const [path, gone] of [...byPart].sort(([one], [other]) => other.length - one.length)) {
    const places = new Set(gone.map((row) => Number(row.slice(path.length, -1))));
    const count = Math.max(index.countRows(path) ?? 0, Math.max(...places) + 1);
    const moved = new Map<number, number | false>();
    for (let place = 0, left = 0; place < count; place += 1)
      moved.set(place, places.has(place) ? false : left++);
    // With row 1 of four gone, rows 0, 2 and 3 go to 0, 1 and 2. A row past the count, such as one
    // that only files hold, lies behind all the gone ones and moves up by their number.
    const move = (place: number) => moved.get(place) ?? place - places.size;
    index.moveRows(path, move);
    files = files.flatMap((file) => {
      const place = rowUnder(path, file.key);
      const next = place && move(place.row);
      if (next === false) return [];
      return place ? { ...file, key: `${path}${next}${place.rest}` } : file;
    });
    moveRowNames(rowNames, path, move, [count, count]);
    // The names were moved without shortening their list, so the places freed at its end have new
    // names, which are cut off here.
    rowNames[namedPath(rowNames, path).slice(0, -1)].length -= places.size;
  }
  return { ...content, data: index.entries, files, rowNames };
}
