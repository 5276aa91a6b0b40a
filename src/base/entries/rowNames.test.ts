/*
 * Checks that row paths survive the way from places to names and back, and that packed lists of
 * names unpack to the same names, up to a limit.
 */
import { expect, test } from "vitest";
import { addRowName, namedPath, packRowNames, placedPath, unpackRowNames, withShownAgain } from "./rowNames";

test.each([
  ["rows.1.", "rows.b."],
  ["rows.0.walls.1.", "rows.a.walls.#1."],
  ["copy.1.", "copy.b."],
  ["other.4.", "other.#4."],
])("the row at %s is found by its name, also where another table shows it", (path, named) => {
  const names = withShownAgain({ rows: ["a", "b"] }, [{ from: "rows", to: ["copy"] }]);
  expect(namedPath(names, path)).toBe(named);
  expect(placedPath(names, named)).toBe(path);
  expect(placedPath(names, "constructor.x.")).toBeUndefined();
  // Once the lists are empty, a name such as "b" isn't found and its row counts as gone; "other"
  // has no list, so "#4" still reads as place 4.
  expect(placedPath({ ...names, rows: [], copy: [] }, named)).toBe(
    path.startsWith("other") ? path : undefined,
  );
});

test("rows that came together are stored as one name, and come back as they were called", () => {
  const names = {
    rows: Array.from({ length: 1000 }, (_, place) => `#${place}`),
    walls: ["b#9", "b#10", "x", "", "1", "7", "8"],
  };
  for (const place of [500, 501, 502]) addRowName(names, "rows.", place, 1000);
  const packed = packRowNames(names);
  expect(packed.rows).toEqual(["#0", 499, names.rows[500], 2, "#500", 499]);
  // An empty name counts as 0, so the "1" after it is packed as a count.
  expect(packed.walls).toEqual(["b#9", 1, "x", "", 1, "7", 1]);
  expect(unpackRowNames(packed)).toEqual(names);
  expect(unpackRowNames({ rows: ["a#1", 1e9] }).rows.length).toBeLessThan(1e6);
});
