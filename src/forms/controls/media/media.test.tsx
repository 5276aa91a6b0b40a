/*
 * Tests the media fields in a real browser, from the press of a button to the stored file. `show`
 * opens a form with a single component under the key "it" and draws it; the tests then work
 * through its controls or the field itself. Storing, loading and decoding take time, so results
 * are mostly polled, or awaited with `filesStored`. Drawn layers are judged by reading single
 * pixels of the stored file, not by comparing whole pictures.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { app } from "../../../core/app";
import { FileService } from "../../../data/files/FileService";
import { ComponentView } from "../../../ui/components/ComponentView";
import { button } from "../../../ui/testing/button";
import { draw } from "../../../ui/testing/draw";
import "..";
import { openTestForm } from "../../runtime/testing/openTestForm";
import type { DrawingField } from "./drawing/DrawingField";
import type { PhotoField } from "./PhotoField";
import type { VideoField } from "./video/VideoField";

/**
 * Set by `show`, so each test has to call that before it ends.
 */
let end: () => void;
afterEach(() => {
  end();
});

/** A form of one component, drawn. */
async function show(component: PageComponent, options?: Parameters<typeof openTestForm>[1]) {
  // The component is spread last, so a test can replace the default size of 200 by 100.
  const opened = openTestForm([{ key: "it", width: 200, height: 100, ...component }], options);
  end = () => void opened.controller.reset();
  draw(<ComponentView component={opened.pages} />);
  await vi.waitUntil(() => opened.find("it").element);
  // Looks the file up at each call, so polling sees changes; undefined while nothing is stored.
  const stored = (property = "src") =>
    FileService.getRef(opened.document.files, "it", property as "src")?.storeId;
  return { ...opened, stored };
}

/**
 * Filled with the default opaque black, so every pixel counts as drawn.
 */
function picture(width: number, height: number): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  canvas.getContext("2d")!.fillRect(0, 0, width, height);
  return canvas;
}

async function pictureFile(width: number, height: number): Promise<File> {
  const blob = await new Promise<Blob | null>((resolve) => picture(width, height).toBlob(resolve));
  return new File([blob!], "photo.png", { type: "image/png" });
}

const canvas = () => document.querySelector<HTMLCanvasElement>(".media-canvas")!;

/** A stroke between places of the canvas, each as a share of its sides. */
async function stroke(...points: [x: number, y: number][]): Promise<void> {
  // The canvas is busy until the sketch has taken the stored layer; a press before that would be
  // ignored.
  await vi.waitUntil(() => canvas()?.ariaBusy === "false");
  const { left, top, width, height } = canvas().getBoundingClientRect();
  // The button is left at its default 0, the only one that `press` accepts.
  const send = (type: string, [x, y]: [number, number]) =>
    canvas().dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        pointerId: 1,
        clientX: left + x * width,
        clientY: top + y * height,
      }),
    );
  // The browser knows no active pointer with this id, as the events are made by hand, and the real
  // method would throw.
  vi.spyOn(canvas(), "setPointerCapture").mockImplementation(() => undefined);
  send("pointerdown", points[0]);
  for (const point of points.slice(1)) send("pointermove", point);
  // The release starts the pause of 300 ms before storing; nothing here waits for it, so that a
  // test can close the window sooner.
  send("pointerup", points.at(-1)!);
}

async function choose(tool: string): Promise<void> {
  await button("Tool").click();
  await page.getByRole("menuitem", { name: tool, exact: true }).click();
}

/** Whether something is drawn there in the stored layer. */
async function isDrawn(storeId: string, x: number, y: number): Promise<boolean> {
  const bitmap = await createImageBitmap(await FileService.read(storeId));
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
  context.drawImage(bitmap, 0, 0);
  // The fourth value is the opacity. The layer is transparent where nothing was drawn, so 0 means
  // untouched. Shares become pixels of the bitmap: 0.5 of a width of 800 is 400.
  return context.getImageData(x * bitmap.width, y * bitmap.height, 1, 1).data[3] > 0;
}

test("a chosen photo takes its place on the page and keeps the focus, opens large, and turns there", async () => {
  const { form, find, stored } = await show({ xtype: "photofield" });
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByLabelText("Photo")).toHaveFocus();
  await userEvent.upload(page.getByLabelText("Photo"), await pictureFile(400, 400));
  // A square photo in a field of 200 by 100 is limited by the height, so it becomes 100 wide.
  await expect.poll(() => find("it").element?.offsetWidth).toBe(100);
  await expect.element(button("Photo")).toHaveFocus();
  await button("Photo").click();
  const shown = () => document.querySelector<HTMLElement>(".media-picture")!;
  await expect.poll(() => shown()?.offsetWidth).toBe(Math.min(400, innerWidth, innerHeight - 52));
  // Rotating stores another file, so the turned photo shows by its new id.
  const before = stored();
  await button("Rotate").click();
  await expect.poll(() => stored()).not.toBe(before);
  await form.filesStored();
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => shown()).toBeNull();
});

test("the full photo takes the place of the reduced one, but not of a new one", async () => {
  const { find } = await show({ xtype: "photofield" }, { mode: "disabled" });
  // Different sizes make three different addresses, so it is plain which picture the field has.
  const [reduced, full, other] = [10, 20, 30].map((size) => picture(size, size).toDataURL());
  const field = find<PhotoField>("it");
  field.set({ src: reduced, initialURLs: { src: full } });
  await button("Photo").click();
  await expect.poll(() => [field.src, field.initialURLs]).toEqual([full, undefined]);
  await button("Close").click();

  field.set({ src: reduced, initialURLs: { src: full } });
  await button("Photo").click();
  // Comes while the full photo may still be loading; that one must not replace this address when
  // it arrives.
  field.setSrc(other);
  await expect.poll(() => field.loaded).toBe(true);
  expect([field.src, field.initialURLs]).toEqual([other, undefined]);
});

test("all pictures of a field that couldn't be loaded are asked for again when the line is back", async () => {
  const { find } = await show({ xtype: "canvas" }, { mode: "disabled" });
  const field = find<DrawingField>("it");
  const failed = vi.fn();
  field.on("error", failed);
  // Neither address holds a readable PNG, so each of the two pictures fails by itself.
  field.set({ src: "data:image/png,photo", canvasSrc: "data:image/png,sketch" });
  await expect.poll(() => failed.mock.calls.length).toBe(2);
  // Each `Picture` forgets its failure and asks again, which fails again: 2 calls become 4.
  app.fire("serverback");
  await expect.poll(() => failed.mock.calls.length).toBe(4);
});

test("what was drawn last isn't lost when the window closes at once", async () => {
  const { form, stored } = await show({ xtype: "canvas" });
  await button("Drawing").click();
  await stroke([0.1, 0.5], [0.9, 0.5]);
  // Closes without waiting for the pause, so the stroke is kept only if `end` flushes it.
  await button("Close").click();
  await form.filesStored();
  expect(await isDrawn(stored("canvasSrc")!, 0.5, 0.5)).toBe(true);
  // The line runs at half the height; a point at a fifth of it must stay transparent.
  expect(await isDrawn(stored("canvasSrc")!, 0.5, 0.2)).toBe(false);
});

test("a shape follows the pointer; one that was erased away counts as never drawn", async () => {
  const { form, find, stored } = await show({ xtype: "canvas", allowBlank: false });
  await button("Drawing").click();
  await choose("Rectangle");
  // The shape first reaches 0.9 and then shrinks to 0.6. Its left edge runs at 0.4 from 0.4 to
  // 0.6, which the point (0.4, 0.5) hits, while the corner at 0.9 must be gone, since each move
  // restores the copy taken at the press.
  await stroke([0.4, 0.4], [0.9, 0.9], [0.6, 0.6]);
  await expect.poll(() => stored("canvasSrc")).toBeDefined();
  expect(await isDrawn(stored("canvasSrc")!, 0.4, 0.5)).toBe(true);
  expect(await isDrawn(stored("canvasSrc")!, 0.9, 0.9)).toBe(false);

  await choose("Eraser");
  // Sweeps the whole canvas in one stroke. At a height of 600 units the rows lie 10 apart, well
  // within the eraser's width of 30, so no pixel remains.
  const rows = Array.from({ length: 60 }, (_, row): [number, number][] => [
    [0, row / 60],
    [1, row / 60],
  ]);
  await stroke(...rows.flat());
  await button("Close").click();
  await form.filesStored();
  // A blank layer is cleared instead of stored, and a field that must not be blank is then invalid
  // again.
  expect([stored("canvasSrc"), find<DrawingField>("it").validate()]).toEqual([undefined, false]);
});

test("a note is written, moved and kept; one without a text vanishes", async () => {
  const { find, document } = await show({ xtype: "canvas" });
  const field = find<DrawingField>("it");
  await button("Drawing").click();
  // The note tool is disabled while the field is empty, so something must be drawn first.
  await stroke([0.1, 0.5], [0.9, 0.5]);
  await expect.poll(() => field.canvasSrc).toBeDefined();
  await choose("Note");
  const { width, height } = canvas().getBoundingClientRect();
  await userEvent.click(canvas(), { position: { x: width / 4, y: height / 4 } });
  await userEvent.keyboard("Crack");
  await userEvent.click(canvas(), { position: { x: width / 2, y: 5 } });
  expect(field.notes).toHaveLength(1); // this press only closed the text
  // The text was closed by the press before, so this one adds a note. It gets no text and is
  // dropped when the window closes.
  await userEvent.click(canvas(), { position: { x: width / 2, y: 5 } });
  await expect.poll(() => field.notes).toHaveLength(2);
  await button("Close").click();
  expect(field.notes).toMatchObject([{ title: 1, value: "Crack" }]);
  const [{ x, y, w }] = JSON.parse(document.getValue("it-notes") as string);
  // Places are stored as shares of the picture, 12 pixels left of and above the press. With a
  // width of 400 the press is at 100, and (100 - 12) / 400 gives 0.22.
  expect([x, y]).toEqual(
    [(width / 4 - 12) / width, (height / 4 - 12) / height].map((at) => expect.closeTo(at, 2)),
  );
  expect(w).toBeGreaterThan(50);
  await expect.element(page.getByRole("img", { name: "Notes: 1" })).toBeVisible();
});

test("a read-only drawing is only shown, with the texts of its notes where the template wants them", async () => {
  // The markup in the text must appear letter by letter, not as bold type.
  const notes = JSON.stringify([{ title: 1, value: "<b>Crack</b>", x: 0.9, y: 0.9, h: 20, w: 90 }]);
  const settings = { xtype: "canvas", notesVisibilityMode: "front", src: picture(200, 100).toDataURL() };
  await show(settings, { mode: "disabled", data: { "it-notes": notes } });
  await expect.element(page.getByText("<b>Crack</b>")).toBeVisible();
  await button("Drawing").click();
  await expect.element(page.getByLabelText("Text of note 1")).toHaveAttribute("readonly");
  // A field that can't be edited gets plain images, so there is no canvas.
  expect(canvas()).toBeNull();
  expect(page.getByRole("toolbar").getByRole("button").elements()).toHaveLength(1);
});

test("the texts of notes that stand close together cover neither each other nor a pin", async () => {
  // On 400 by 300 the first three pins lie at (40, 30), (60, 60) and (80, 90), too close for texts
  // placed without regard to one another; the fourth stands apart.
  const places = [
    [0.1, 0.1],
    [0.15, 0.2],
    [0.2, 0.3],
    [0.1, 0.8],
  ];
  const notes = places.map(([x, y], at) => ({
    title: at + 1,
    value: `Seam ${at} is open`,
    x,
    y,
    h: 0,
    w: 0,
  }));
  const size = { width: 400, height: 300 };
  const settings = {
    ...size,
    xtype: "canvas",
    notesVisibilityMode: "front",
    src: picture(400, 300).toDataURL(),
  };
  await show(settings, { mode: "disabled", data: { "it-notes": JSON.stringify(notes) } });
  await expect.element(page.getByText("Seam 3 is open")).toBeVisible();
  const boxesOf = (part: string) =>
    Array.from(document.querySelectorAll(part), (one) => one.getBoundingClientRect());
  // Boxes that merely touch don't cover each other, as the comparisons are strict.
  const covers = (a: DOMRect, b: DOMRect) =>
    a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
  await expect
    .poll(() => {
      const all = boxesOf("[data-note-pin], [data-note-text]");
      // Each text is compared with all boxes, its own included, so 1 is the least possible and
      // means that it covers nothing else.
      return boxesOf("[data-note-text]").map((text) => all.filter((other) => covers(text, other)).length);
    })
    .toEqual([1, 1, 1, 1]);
});

test("a video gets its first frame as a picture; what can't be played gets none", async () => {
  const { form, find, stored } = await show({ xtype: "video" });
  const field = find<VideoField>("it");
  const input = page.getByLabelText("Video").element() as HTMLInputElement;
  await userEvent.click(input);
  await expect.element(page.getByRole("dialog", { name: "Video" })).toBeVisible();
  await userEvent.upload(input, await record());
  // 64 is the width that `record` gives its frames, so the video has really been decoded.
  await vi.waitUntil(() => document.querySelector("video")?.videoWidth === 64);
  await expect.poll(() => stored("thumbSrc")).toBeDefined();
  await expect.poll(() => [field.naturalWidth, field.naturalHeight]).toEqual([64, 32]);

  // Has the name and type of a video but no content that can be decoded; the former thumbnail must
  // vanish with the former video.
  field.fire("videochange", [new File(["no video"], "clip.mp4", { type: "video/mp4" })]);
  await form.filesStored();
  expect([field.thumbSrc, stored("thumbSrc")]).toEqual([undefined, undefined]);
});

/** A very short video. */
async function record(): Promise<File> {
  const source = picture(64, 32);
  const recorder = new MediaRecorder(source.captureStream(30), { mimeType: "video/webm" });
  const chunks: Blob[] = [];
  recorder.ondataavailable = ({ data }) => chunks.push(data);
  const stopped = new Promise((resolve) => {
    // Set before `stop` is called, so the event can't be missed.
    recorder.onstop = resolve;
  });
  recorder.start();
  for (let frame = 0; frame < 10; frame += 1) {
    await new Promise(requestAnimationFrame);
    // A captured canvas yields a new frame only when it is painted, so each round paints one
    // pixel.
    source.getContext("2d")!.fillRect(frame, 0, 1, 1);
  }
  recorder.stop();
  // The last data comes before the stop event, so `chunks` is complete from here on.
  await stopped;
  return new File(chunks, "clip.webm", { type: "video/webm" });
}
