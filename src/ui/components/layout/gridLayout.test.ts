/*
 * Checks the arithmetic of the grid without drawing anything: how settings become options, and how
 * these give column counts, spans and tracks.
 */
import { expect, test } from "vitest";
import { columnCount, columnTracks, readGridOptions, spansInForce } from "./gridLayout";

const options = (given: object) => readGridOptions({ type: "grid", ...given });

// Only the options named are compared. Missing and wrong differ: without `justifyContent` the
// columns are centered, with "left" it is "normal".
test.each([
  [{}, { columns: 1, rowSize: "max-content", lineGap: 0, columnGap: 0, justifyContent: "center" }],
  [
    { columns: "abc", rowSize: 0, gap: "20" },
    { columns: 1, rowSize: "auto", lineGap: 20, columnGap: 0 },
  ],
  [
    { rowSize: 40.9, gap: "20 10", alignItems: " End " },
    { rowSize: 40, columnGap: 10, alignItems: "end" },
  ],
  [
    { rowSize: "tall", gap: "a b", justifyContent: "left" },
    { rowSize: "auto", justifyContent: "normal" },
  ],
])("what is missing or wrong in %j is put right", (given, expected) => {
  expect(options(given)).toMatchObject(expected);
});

// With gaps of 10, 650 pixels hold floor(660 / 210) = 3 columns. A child over three needs 3 * 200
// + 2 * 10 = 620, so at 400 it gets the one column that fits.
test.each([
  [{ columns: 4 }, [1, 1, 1], 600, 3, [1, 1, 1]],
  [{ columns: 3 }, [2, 2, 1], 600, 3, [2, 2, 1]],
  [{ columns: 4, minColWidth: 200, gap: "0 10" }, [1, 1, 1, 1], 650, 3, [1, 1, 1, 1]],
  [{ columns: 4, minColWidth: 200, gap: "0 10" }, [3, 1], 400, 1, [1, 1]],
  [{ columns: 4, minColWidth: 200 }, [2, 2], 100, 1, [1, 1]],
])("%j with children of %j at %i pixels", (given, colspans, width, count, spans) => {
  expect(columnCount(options(given), colspans, width)).toBe(count);
  expect(spansInForce(options(given), colspans, width)).toEqual(spans);
});

test("columns share the width, up to a largest one", () => {
  const limited = options({ columns: 3, minColWidth: 100, maxColWidth: 300 });
  // The largest width is that of the widest child, so its two columns get 300 / 2 each.
  expect(columnTracks(limited, [2, 1], 600, false)).toBe("repeat(3, minmax(100px, 150px))");
  expect(columnTracks(limited, [2, 1], 0, true)).toBe("repeat(3, minmax(100px, 300px))");
  expect(columnTracks(options({ columns: 2, gap: "0 10" }), [1, 1], 600, false)).toBe(
    "repeat(auto-fit, minmax(max(1px, calc(50% - 10px)), 1fr))",
  );
});
