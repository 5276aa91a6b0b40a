/*
 * Checks changesOf for the oldest of three versions, whose values find their successors in either
 * later one.
 */
import { expect, test } from "vitest";
import { changesOf } from "./changesOf";
import { FormVersion } from "./FormVersion";

test("a change has the value before it, and the one that the next change found", () => {
  const [first, ...later] = [
    {
      tags: { Approved: true, Rejected: false },
      data: [
        { k: "a", v: 0 },
        { k: "b", v: [] },
        { k: "c", v: "gone" },
        { k: "rows.0.spot", v: "Sleeve" },
      ],
      files: [
        { key: "p", fileId: "1.jpeg" },
        { key: "p", property: "thumbSrc" as const, fileId: "raw" },
      ],
    },
    { data: [{ k: "a", v: false }] },
    {
      latest: true,
      data: [
        { k: "a", v: 2 },
        { k: "b", v: "text" },
        { k: "rows.0.spot", lasting: "rows.1.spot", v: "Hem" },
      ],
      files: [{ key: "p", fileId: "2.png" }],
    },
  ].map((data) => new FormVersion(data));
  // "a" becomes false, not 2, because the nearest later version counts, and false is no empty
  // value. "rows.0.spot" ends in a dash: the later entry with that key has another lasting name,
  // "rows.1.spot", so it belongs to a different row.
  expect(changesOf(first, [first, ...later]).map(({ key, before, after }) => [key, before, after])).toEqual([
    ["Tag", "Approved", "—"],
    ["Tag", "—", "Rejected"],
    ["a", 0, false],
    ["b", "—", "text"],
    ["c", "gone", "—"],
    ["rows.0.spot", "Sleeve", "—"],
    ["p", "JPEG File", "PNG File"],
    ["p", "RAW File", "—"],
  ]);
});
