/*
 * Covers how a file's extension and type are found, and how a data URL is turned into a blob.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { handleErrorsWith } from "../events/raise";
import { dataURLToBlob, getFileExtension, getMimeType } from "./files";

// The last dot with a letter or digit after it counts, which is why "name." has no extension and a
// query is cut off.
test.each([
  ["photo.JPG", ".jpg"],
  ["clip.mov?x=1", ".mov"],
  ["a.b.tar.gz", ".gz"],
  ["dir.d/name", ".d"],
  ["name.", null],
  ["name", null],
])("the extension of %s is %s", (name, extension) => {
  expect(getFileExtension(name)).toBe(extension);
});

test("a file's type comes from itself, then from its name; an unknown one is reported", () => {
  const report = vi.fn();
  const before = handleErrorsWith(report);
  // The handler outlives the test, so the earlier one is put back even when an expectation fails.
  onTestFinished(() => void handleErrorsWith(before));
  const types = [
    new File([], "x.gif", { type: "image/gif" }),
    new File([], "x.MP4"),
    new Blob([]),
    "data:image/png;base64,AAAA",
    new File([], "x.gif"),
  ].map(getMimeType);
  // The nameless blob gives an empty type silently; only an extension missing from the table is
  // reported.
  expect(types).toEqual(["image/gif", "video/mp4", "", "image/png", ""]);
  expect(report.mock.calls).toEqual([[{ msg: "Could not get mime type for x.gif" }]]);
});

test("a data URL becomes a blob with its bytes and type", async () => {
  const blob = dataURLToBlob("data:image/png;base64,AP8B");
  expect(blob.type).toBe("image/png");
  expect([...new Uint8Array(await blob.arrayBuffer())]).toEqual([0, 255, 1]);
});
