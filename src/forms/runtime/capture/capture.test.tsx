/*
 * Each test opens a form, fires the events that a media control would fire, waits for the form's
 * files and then reads the document. Firing starts work that goes on by itself, so checks of
 * stored files come after filesStored or a polled expectation. The helpers make two-coloured
 * pictures and read a stored one back, which shows its size, its type and which way it was turned.
 * Every opened form leaves a closing function behind, and these run after the test.
 */
import { reaction } from "mobx";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { dataURLToBlob } from "../../../base/transfer/files";
import { Form } from "../../../data/documents/Form";
import { Forms } from "../../../data/documents/Forms";
import { unstoredLayer } from "../../../data/documents/unstoredLayer";
import { FileService } from "../../../data/files/FileService";
import { Templates } from "../../../data/templates/Templates";
import { UI } from "../../../ui/UI";
import type { DrawingField } from "../../controls/media/drawing/DrawingField";
import type { DynamicPanel } from "../../controls/rows/DynamicPanel";
import { openTestForm } from "../testing/openTestForm";

/**
 * One spy serves the whole run. It is only cleared between tests, never restored, so messages stay
 * silenced while their calls are counted anew.
 */
const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
let ends: (() => void)[] = [];

beforeEach(async () => {
  await Promise.all([Forms.load(), Templates.load()]);
});
// The list is emptied as well, or the next test would reset these forms a second time.
afterEach(() => {
  for (const end of ends) end();
  ends = [];
  ghost.mockClear();
});

/**
 * The long edge is tiny on purpose: a test file of 40 by 20 has to come out as 10 by 5.
 */
const photo = { xtype: "photofield", key: "photo", longEdge: 10 };
/**
 * Layers are stored at twice this size, so 20 by 10 here means 40 by 20 in the store.
 */
const drawing = { xtype: "canvas", key: "photo", width: 20, height: 10 };
const album = { xtype: "dynamicpanel", key: "rows", items: [{ xtype: "container", items: [photo] }] };

function open(...given: Parameters<typeof openTestForm>) {
  const opened = openTestForm(...given);
  ends.push(() => void opened.controller.reset());
  // An empty store id, null or absent, comes back as undefined, so that tests compare with one
  // value. The cast only satisfies the type, as "canvasSrc" is asked for too.
  const idOf = (property = "src", key = "photo") =>
    FileService.getRef(opened.document.files, key, property as "src")?.storeId ?? undefined;
  return { ...opened, idOf, media: (key = "photo") => opened.find<DrawingField>(key) };
}

/** A picture whose left half has one colour and whose right half has another. */
function picture(width: number, height: number, type = "image/png"): string {
  // The two halves make a turn visible: turned clockwise the red half is on top, anticlockwise the
  // blue one.
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  const context = canvas.getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(0, 0, width / 2, height);
  context.fillStyle = "blue";
  context.fillRect(width / 2, 0, width / 2, height);
  return canvas.toDataURL(type);
}

function file(width = 40, height = 20): File {
  return new File([dataURLToBlob(picture(width, height))], "photo.png", { type: "image/png" });
}

/**
 * Looks at the topmost pixel in the middle. In an upright picture 40 wide that is x = 20, the
 * first blue one, so the colour tells something only about turned pictures.
 */
async function look(storeId: string | undefined) {
  const blob = await FileService.read(storeId!);
  const bitmap = await createImageBitmap(blob);
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  context.drawImage(bitmap, 0, 0);
  // The colours are compared, not matched exactly, because JPEG alters them a little.
  const [red, , blue] = context.getImageData(Math.floor(width / 2), 0, 1, 1).data;
  return { size: [width, height], type: blob.type, top: red > blue ? "red" : "blue" };
}

test("a photo is reduced, counted and shown at its repeater's target, and replaces the one before", async () => {
  const { form, document, media, find, idOf } = open(
    [photo, { ...photo, key: "copy" }, { xtype: "numberfield", key: "count" }],
    {
      template: {
        calculations: [{ formula: "{photo}", display: "{count}" }],
        repeaters: [{ from: "photo", to: ["copy"] }],
      },
    },
  );
  // The photo is 40 by 20 and the long edge 10, so both sides are divided by four. The calculation
  // counts the one photo into "count", and the repeater's target shows the very same source.
  media().fire("photochange", [file()]);
  await form.filesStored();
  const first = idOf();
  expect(await look(first)).toMatchObject({ size: [10, 5], type: "image/jpeg" });
  expect([document.dirty, document.getValue("count")]).toEqual([true, 1]);
  expect(find<DrawingField>("copy").src).toBe(media().src);

  media().fire("photochange", [file()]);
  await form.filesStored();
  expect(document.files).toHaveLength(1);
  // The old file's removal is polled for, since it may end later than the storing that filesStored
  // waits for.
  await vi.waitFor(async () => expect(await FileService.exists(first!)).toBe(false));
});

test("what can't be a photo is refused", async () => {
  const { form, document, media } = open([photo]);
  const notes = new File(["text"], "notes.txt", { type: "text/plain" });
  const broken = new File(["text"], "broken.png", { type: "image/png" });
  // No file, two at once, a wrong type, and a PNG by name whose bytes are no picture. Clearing the
  // spy each time keeps a case from passing on the message of the one before.
  for (const files of [[], [file(), file()], [notes], [broken]]) {
    media().fire("photochange", files);
    await vi.waitFor(() => expect(ghost).toHaveBeenCalledWith("Invalid upload."));
    ghost.mockClear();
  }
  await form.filesStored();
  expect(document.files).toEqual([]);
});

test("photos go to rows of their own after the filled ones; others than photos stop them all", async () => {
  const number = { xtype: "counter", key: "no", saveValue: true };
  const items = [{ xtype: "container", items: [number, photo] }];
  // Row 1 counts as filled because of its note. Row 2 holds nothing but its counter's number,
  // which doesn't count, so the first photo belongs there.
  const data = { "rows.1.note": "filled", "rows.2.no": "3" };
  const { form, document, find } = open([{ ...album, items }], { data });
  const panel = find<DynamicPanel>("rows");
  // The first file is a good photo, yet it isn't kept either: the batch is refused as a whole.
  panel.fire("photochange", [file(), new File(["x"], "x.txt", { type: "text/plain" })]);
  await vi.waitFor(() => expect(ghost).toHaveBeenCalledWith("Only images supported."));
  expect(document.files).toEqual([]);

  panel.fire("photochange", [file(), file(), file()]);
  await form.filesStored();
  expect(document.files.map(({ key }) => key)).toEqual(["rows.2.photo", "rows.3.photo", "rows.4.photo"]);
  // Three photos from row 2 on end in row 4, which makes five rows with the empty row 0.
  expect(panel.children).toHaveLength(5);
});

test("a photo whose row has gone meanwhile lands in no other one", async () => {
  const { form, document, find, media } = open([album], { data: { "rows.1.note": "filled" } });
  const field = media("rows.0.photo");
  field.fire("photochange", [file()]);
  // The row goes right after the event, while the photo is still being stored. The filled row that
  // remains must not inherit it.
  find<DynamicPanel>("rows").removeChild(0);
  await form.filesStored();
  expect(document.files).toEqual([]);
});

test("of two drawings the last one stays, and the photo's turn takes both layers and the notes", async () => {
  const { form, document, media, idOf } = open([drawing]);
  media().fire("photochange", [file()]);
  await form.filesStored();
  // The first layer is ten times as wide and high as the second, so without turns it could well be
  // finished last and win.
  media().takeLayer(picture(400, 200), { width: 400, height: 200 });
  media().clearSrc("canvasSrc");
  media().takeLayer(picture(40, 20), { width: 40, height: 20 });
  const shownLater = vi.fn();
  // Watching starts after the second stroke is shown, so any change seen from here on would come
  // from storing.
  const stop = reaction(() => media().canvasSrc, shownLater);
  await form.filesStored();
  stop();
  expect(shownLater).not.toHaveBeenCalled(); // else a stroke made meanwhile would begin with the older one
  expect((await look(idOf("canvasSrc"))).size).toEqual([40, 20]);

  media().setNotes([{ title: 1, value: "crack", x: 0.2, y: 0.1, h: 20, w: 100 }]);
  for (const property of ["src", "canvasSrc"] as const) {
    media().pictureCame(property, media()[property]!, { width: 40, height: 20 });
  }
  media().fire("rotate");
  await form.filesStored();
  // A quarter turn anticlockwise: 40 by 20 becomes 20 by 40 with the right, blue half on top. A
  // note's new x is its old y, and its new y is 1 minus its old x, so (0.2, 0.1) moves to (0.1,
  // 0.8). Its height and width stay.
  expect(await look(idOf())).toEqual({ size: [20, 40], type: "image/jpeg", top: "blue" });
  expect(await look(idOf("canvasSrc"))).toEqual({ size: [20, 40], type: "image/png", top: "blue" });
  expect(document.getValue("photo-notes")).toBe(
    '[{"title":1,"value":"crack","x":0.1,"y":0.8,"h":20,"w":100}]',
  );

  media().fire("photochange", [file()]);
  await form.filesStored();
  expect([idOf("canvasSrc"), media().canvasSrc]).toEqual([undefined, undefined]);
});

// The last value is the photo's store id expected after the stroke. Without a file id the
// reference is dropped; with "f1" the server still has the photo, so it stays.
test.each([
  ["lost", undefined, undefined],
  ["on the server", "f1", "gone"],
])("a stroke over a missing photo that is %s", async (_where, fileId, storeId) => {
  const { form, media, idOf } = open([drawing], {
    document: { files: [{ key: "photo", property: "src", storeId: "gone", fileId }] },
  });
  // A stroke drops only a photo already known to be missing, so the failed load has to come first.
  await vi.waitFor(() => expect(media().loadFailed).toBe(true));
  media().fire("canvaschange", picture(40, 20));
  await form.filesStored();
  expect([idOf(), media().canvasSrc]).toEqual([storeId, picture(40, 20)]);
  expect(idOf("canvasSrc")).toBeDefined();
});

test("what was drawn as the page closed is in its document at the next start", async () => {
  const { form, media } = open([drawing]);
  const document = new Form({ id: "closed" });
  Forms.withoutWriting(() => Forms.add(document));
  // At 30 by 20 this layer can't be mistaken for the 40 by 20 stroke of the open form.
  const drawn = { documentId: "closed", key: "photo", layer: picture(30, 20) };
  media().fire("canvaschange", picture(40, 20));
  unstoredLayer.keep(drawn); // the older stroke, stored only now, leaves it
  await form.filesStored();
  await unstoredLayer.recover();
  // Recovering once more must not add a second reference.
  await unstoredLayer.recover();
  expect(document.files).toMatchObject([{ key: "photo", property: "canvasSrc" }]);
  expect((await look(document.files[0].storeId ?? "")).size).toEqual([30, 20]);
});

test("leaving right after a photo waits for it", async () => {
  const { controller, document, pages, media } = open([photo]);
  media().fire("photochange", [file()]);
  // The controls are gone before the photo is stored, but reset waits for it and its reference
  // still reaches the document.
  pages.destroy();
  await controller.reset();
  expect(document.files).toMatchObject([{ key: "photo" }]);
});

test("a document that is only read takes nothing in", async () => {
  const { form, document, media } = open([drawing], { mode: "disabled" });
  media().fire("photochange", [file()]);
  media().fire("canvaschange", picture(40, 20));
  // The notes are put in directly, so that the event has something it could write. They would land
  // in the document's data, which is why that is checked besides the files.
  media().set({ notes: [{ title: 1, value: "crack", x: 0, y: 0, h: 1, w: 1 }] });
  media().fire("noteschange", media().notes);
  await form.filesStored();
  expect([document.files, document.data]).toEqual([[], []]);
});
