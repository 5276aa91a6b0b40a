/*
 * Checks that garments keep their places in a shared size chart while the documents they come from
 * grow or shrink. Each call passes the runs of the call before, so the order of the expectations
 * matters.
 */
import { expect, test } from "vitest";
import { RowSchema } from "./DocumentRows.ts";
import { type SampleRuns, samplesApart } from "./samplesApart.ts";

test.each(["chart", "rooms.0.chart"])(
  "each document's garments keep their places in a size chart, whichever measures more or fewer: %s",
  (chart) => {
    const keys = ["name", "measurements._"].map((key) => `${chart.replace(".0", "")}.sizes.${key}`);
    const schema = new RowSchema({ keyMap: keys.map((key) => ({ key })) as never });
    let known: SampleRuns | undefined = {};
    const placesOf = (...counts: number[]) => {
      const documents = counts.flatMap((count, document) => Array<number>(count).fill(document));
      const values = documents.map((document, index) => {
        const sample = index - documents.indexOf(document);
        return { k: `${chart}.${document}.sizes.0.measurements.${sample}._`, v: 1, details: new Map() };
      });
      const placed = samplesApart({ values, rowNames: {} }, documents, schema, known);
      known = placed.samples;
      return placed.values.map(({ k }) => Number(k.split(".").at(-2)));
    };
    // Two garments each take 0 to 3. A third one of the first document goes behind all others, to
    // 4, and one of the second then to 5. Places stay reserved when a document measures fewer.
    expect(placesOf(2, 2)).toEqual([0, 1, 2, 3]);
    expect(placesOf(3, 2)).toEqual([0, 1, 4, 2, 3]);
    expect(placesOf(1, 3)).toEqual([0, 2, 3, 5]);
    expect(placesOf(3, 3)).toEqual([0, 1, 4, 2, 3, 5]);
  },
);
