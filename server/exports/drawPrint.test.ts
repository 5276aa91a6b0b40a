/*
 * Prints small documents with drawPrint and reads the finished PDF back. Where pictures matter, a
 * test writes files into a folder of its own, and pictureIn cuts the first JPEG out of the bytes,
 * so that its main colour tells what was drawn. Where the layout matters, the text is extracted
 * and its order and gaps are compared.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import sharp from "sharp";
import { extractText } from "unpdf";
import { expect, test } from "vitest";
import { drawPrint } from "./drawPrint.ts";
import type { Print } from "./printForm.ts";

test.each([
  ["is printed over it", "layer.png", true],
  ["is left out where its file is missing", "gone.png", false],
])("what is drawn on a picture %s", async (_case, layerId, isBlue) => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-print-"));
  const filled = (background: string) =>
    sharp({ create: { width: 40, height: 40, channels: 4, background } }).png();
  await filled("white").toFile(join(folder, "photo.png"));
  // The layer is as large as the photo, so it turns the whole picture blue or, left out, leaves it
  // white.
  await filled("blue").toFile(join(folder, "layer.png"));
  const block = { kind: "picture", label: "Sketch", fileId: "photo.png", layerId } as const;

  const { dominant } = await sharp(await pictureIn({ folder, blocks: [block] })).stats();
  expect(dominant.b - dominant.r > 200).toBe(isBlue);
  expect(dominant.b).toBeGreaterThan(200);
  await rm(folder, { recursive: true });
});

test("a picture isn't printed without what is drawn on it when that can't be read", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-print-"));
  const create = { width: 40, height: 40, channels: 3, background: "red" } as const;
  await sharp({ create }).png().toFile(join(folder, "photo.png"));
  // This layer exists but holds no picture. Only a missing one may be left out, as in the test
  // above; here the picture itself must go.
  await writeFile(join(folder, "layer.png"), "broken");
  const block = { kind: "picture", label: "Sketch", fileId: "photo.png", layerId: "layer.png" } as const;
  expect(await pictureIn({ folder, blocks: [block] })).toHaveLength(0);
  await rm(folder, { recursive: true });
});

test("a drawing that names another file doesn't show it, and an endless word is printed", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-print-"));
  const create = { width: 40, height: 40, channels: 3, background: "red" } as const;
  await sharp({ create }).png().toFile(join(folder, "secret.png"));
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><image href="secret.png" width="40" height="40"/></svg>`;
  await writeFile(join(folder, "drawing.svg"), drawing);

  const picture = await pictureIn({
    folder,
    blocks: [
      { kind: "picture", label: "Drawing", fileId: "drawing.svg" },
      { kind: "value", label: "Note", text: "é".repeat(30_000) },
    ],
  });
  const { dominant } = await sharp(picture).stats();
  // Red has hardly any green in it, so the other file, if it were shown, would bring this close to
  // 0.
  expect(dominant.g).toBeGreaterThan(200);
  await rm(folder, { recursive: true });
});

test("a tab is printed as a gap", async () => {
  const blocks = [{ kind: "value", label: "Sizes", text: "XL\t5" }] as const;
  const pdf = await buffer(await drawPrint({ title: "T", subtitle: "S", folder: "", blocks: [...blocks] }));
  const { text } = await extractText(new Uint8Array(pdf), { mergePages: true });
  expect(text).toMatch(/XL +5/);
});

test("each part of a wide table says what its rows are about", async () => {
  // Beside 2 leading columns, a part has room for 11 - 2 = 9 more: S0 to S8 stand in the first, S9
  // to S11 in the second.
  const sizes = Array.from({ length: 12 }, (_, at) => `S${at}`);
  const blocks = [
    { kind: "table", heads: ["#", "Point", ...sizes], rows: [["A", "Chest", ...sizes]], leading: 2 },
  ] as const;
  const pdf = await buffer(
    await drawPrint({ title: "T", subtitle: "S", folder: "", blocks: blocks as never }),
  );
  const { text } = await extractText(new Uint8Array(pdf), { mergePages: true });
  expect(text).toMatch(/A Chest S0 .* S8 # Point S9 S10 S11 A Chest S9 S10 S11/s);
});

test("a chart of many sizes breaks no measure: half of one reads as another", async () => {
  const sizes = Array.from({ length: 10 }, (_, at) => `S${at}`);
  // The no-break spaces make each measure a single word, which its column has to be wide enough
  // for.
  const measures = sizes.map((_, at) => `Spec\u00a0${at}7\u00a015/16`);
  const table = {
    heads: ["Measurement", ...sizes],
    rows: [["Waist", ...measures]],
    leading: 1,
    isMeasured: true,
  };
  const blocks = [{ kind: "table", ...table }] as const;
  const pdf = await buffer(await drawPrint({ title: "T", subtitle: "S", folder: "", blocks }));
  const { text } = await extractText(new Uint8Array(pdf));
  // The dots match a gap but no line break, so a measure that is read back in two lines isn't
  // counted.
  expect(text.join().match(/Spec.\d7.15\/16/g)).toHaveLength(10);
});

/** The first picture of a print, empty if there is none. */
async function pictureIn(print: Pick<Print, "folder" | "blocks">): Promise<Buffer> {
  const bytes = await buffer(await drawPrint({ title: "T", subtitle: "S", ...print }));
  // Without a JPEG the search for its start gives -1, which subarray takes as the last byte; the
  // end then lies before it, and the result is empty.
  return bytes.subarray(bytes.indexOf("ffd8ff", "hex"), bytes.indexOf("ffd9", "hex") + 2);
}
