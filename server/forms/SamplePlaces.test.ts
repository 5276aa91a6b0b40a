/*
 * Replays four saves of one size chart, handing the runs left by each round to the next, so that
 * places given earlier must outlast changes in the counts.
 */
import { expect, test } from "vitest";
import { RowOrder, RowSchema } from "./DocumentRows.ts";
import { SamplePlaces, type SampleRuns } from "./SamplePlaces.ts";

test("each document's garments keep their places in a size chart, whichever of them measures more or fewer", () => {
  const order = new RowOrder(new RowSchema({ keyMap: [{ key: "chart.sizes.name" }] as never }));
  let known: SampleRuns = {};
  const placesOf = (...counts: number[]) => {
    const places = new SamplePlaces(known);
    const found = counts.map((count, document) => {
      const keys = Array.from({ length: count }, (_, sample) => `chart.0.sizes.0.measurements.${sample}._`);
      return places.keysFor(document, keys, order).map((key) => Number(key.split(".")[5]));
    });
    known = places.runs;
    return found;
  };
  expect(placesOf(2, 2)).toEqual([
    [0, 1],
    [2, 3],
  ]);
  expect(placesOf(3, 2)).toEqual([
    [0, 1, 4],
    [2, 3],
  ]);
  // Document 0 measures one sample now, but places 1 and 4 stay its own, so the third of document
  // 1 goes to 5.
  expect(placesOf(1, 3)).toEqual([[0], [2, 3, 5]]);
  expect(placesOf(3, 3)).toEqual([
    [0, 1, 4],
    [2, 3, 5],
  ]);
});
