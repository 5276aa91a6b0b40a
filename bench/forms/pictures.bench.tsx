/*
 * Measures how long 50 stored photos take until they can be seen in small places, as bare img
 * elements and as the photo fields of a form. Both sides take new object URLs over the same JPEG
 * bytes, draw them, wait in `shown` and close again, so opening, decoding and closing all count in
 * the figure.
 */
import { test } from "vitest";
import { draw } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { drawPage, makeTemplate, openForm } from "./openForm";

const size = { width: 120, height: 90 };
const keys = Array.from({ length: 50 }, (_, index) => `photo${index}`);
const layout = { type: "table", columns: 8 };
const template = makeTemplate([
  [{ xtype: "container", layout, items: keys.map((key) => ({ xtype: "photofield", key, ...size })) }],
]);

test("a page of 50 photos as the device stores them", async () => {
  const photo = await makePhoto();
  // New addresses each time, or the browser would have the pictures decoded already.
  const addresses = () => keys.map(() => URL.createObjectURL(photo.slice(0, photo.size, photo.type)));
  await compare(
    "Show 50 photos of 1,000 pixels in places of 120",
    {
      "50 img": async () => {
        const page = draw(addresses().map((src) => <img key={src} src={src} alt="" {...size} />));
        await shown(page.element);
        page.close();
      },
      Vexo: async () => {
        const form = openForm(template);
        // The address at index `at` goes to the field with the key at the same index, so both
        // lists must stay equally long.
        for (const [at, src] of addresses().entries()) form.find(keys[at]).set({ src });
        const page = drawPage(form.pages.children[0]);
        await shown(page.element);
        page.close();
        form.close();
      },
    },
    7,
  );
});

/** Resolves when all pictures are visible and decoded. */
async function shown(page: HTMLElement): Promise<void> {
  // This list is fixed: an img that enters the page after this call isn't waited for.
  const images = [...page.querySelectorAll("img")];
  // An inline visibility of whatever value counts as not yet shown. A bare img has none and passes
  // at once.
  while (images.some(({ style }) => style.visibility)) await new Promise(requestAnimationFrame);
  await Promise.all(images.map((image) => image.decode()));
  await new Promise(requestAnimationFrame);
}

function makePhoto(): Promise<Blob> {
  const canvas = new OffscreenCanvas(1000, 750);
  const context = canvas.getContext("2d")!;
  // 100 squares in a line and 75 lines, each square 10 pixels wide, fill the canvas: the last,
  // 7499, lies at 990, 740.
  for (let at = 0; at < 7500; at++) {
    context.fillStyle = `hsl(${(at * 37) % 360} 50% ${30 + (at % 40)}%)`;
    context.fillRect((at % 100) * 10, Math.floor(at / 100) * 10, 10, 10);
  }
  return canvas.convertToBlob({ type: "image/jpeg", quality: 0.5 });
}
