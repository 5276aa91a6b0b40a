/*
 * Checks which markers count as places: equal pairs collapse into one, while null, a pair with a
 * string in it and a marker whose key is out of sight drop out.
 */
import { expect, test } from "vitest";
import { contentFrom } from "../forms/contentFrom.ts";
import { locationOf } from "./locationOf.ts";

test("a document's places are those of its markers: each once, none malformed, none of a hidden field", () => {
  const at = (coordinates: unknown, key?: string) => ({ location: { coordinates }, key });
  const locationMarkers = [
    at([10, 60]),
    at([10, 60]),
    at([5, 50], "place"),
    at([1, 2], "secret"),
    at(["1", 2]),
    null,
  ];
  const content = { ...contentFrom({ templateId: "t" }), locationMarkers };
  expect(locationOf(content, { isOutOfSight: (key) => key === "secret" })?.coordinates.join(" ")).toBe(
    "10,60 5,50",
  );
});
