import { expect, test } from "vitest";
import { namedPath, placedPath, withShownAgain } from "./rowNames";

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
  expect(placedPath({ ...names, rows: [], copy: [] }, named)).toBe(
    path.startsWith("other") ? path : undefined,
  );
});
