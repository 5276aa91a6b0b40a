/*
 * Looks up placeholders for which the document has no entry under the very key that the pattern
 * names.
 */
import { expect, test } from "vitest";
import type { Template } from "../templates/Template.ts";
import { fillPattern } from "./expandTemplate.ts";

test("titles say what a field repeats from another", () => {
  const keyMap = ["order", "again"].map((key) => ({ key }));
  const template = { keyMap, repeaters: [{ from: "order", to: ["again"] }] } as unknown as Template;
  expect(fillPattern("{again} {order}", [{ k: "order", v: "FO-1" }], template)).toBe("FO-1 FO-1");
});

test("titles and file names find what was chosen before its field took several choices", () => {
  const keyMap = ["material._", "material._-display"].map((key) => ({ key }));
  const data = [
    { k: "material", v: "CO" },
    { k: "material-display", v: "Cotton" },
  ];
  // The data has just `material-display`, without the `._` of the key map. The older key has to
  // count for the newer one, or the text would lack "Cotton".
  expect(fillPattern("Report {material._-display}", data, { keyMap } as Template)).toBe("Report Cotton");
});
