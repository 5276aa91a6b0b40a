import { createRequire } from "node:module";
import sharp, { type OutputInfo, type OverlayOptions } from "sharp";
import { type DrawingNote, textOfNotes } from "../../src/base/templates/noteList.ts";
import { html } from "../../src/base/text/html.ts";

export interface Picture {
  data: Buffer;
  info: OutputInfo;
}

/** The machine may have no fonts. */
const fontfile = createRequire(import.meta.url).resolve("dejavu-fonts-ttf/ttf/DejaVuSans.ttf");
const font = "DejaVu Sans";
/** Nobody could tell more apart on one picture. */
const MOST_PINS = 200;
/** A picture can't be of any height. */
const MOST_LETTERS = 4000;
const MOST_LINES = 60;
/** Signs that would end a text. */
const CONTROL = /[^\P{Cc}\n\t]/gu;
/** Of the texts, in pixels: a picture can be narrower. */
const LEAST_WIDTH = 300;

/** The notes' numbers, each where it is pinned to a picture. As on the screen, no pin sticks out. */
export async function pinsOn(
  { width, height }: Pick<OutputInfo, "width" | "height">,
  notes: readonly DrawingNote[],
): Promise<OverlayOptions[]> {
  const across = Math.min(width, height, Math.max(16, Math.round(Math.max(width, height) / 14)));
  const place = (share: number, length: number) => Math.min(Math.round(share * length), length - across);
  const disc = Buffer.from(
    `<svg width="${across}" height="${across}" viewBox="0 0 24 24"><circle cx="12" cy="12" r="11" fill="#c62828" stroke="#fff" stroke-width="2"/></svg>`,
  );
  const numbered = notes.slice(0, MOST_PINS).map(async ({ title, x, y }): Promise<OverlayOptions> => {
    const text = `<span foreground="white" weight="bold">${title}</span>`;
    const size = across * Math.min(0.5, 1 / String(title).length);
    const number = { text: { text, font: `${font} ${size}`, fontfile, rgba: true } };
    const input = await sharp(disc)
      .composite([{ input: number }])
      .png()
      .toBuffer();
    return { input, left: place(x, width), top: place(y, height) };
  });
  return Promise.all(numbered);
}

/** A picture that leaves alone, with the texts of its notes below it. */
export async function withTexts({ data, info }: Picture, notes: readonly DrawingNote[]): Promise<Picture> {
  const written = textOfNotes(notes).replace(CONTROL, "");
  if (!written) return { data, info };
  const size = Math.max(12, Math.round(Math.max(info.width, info.height) / 40));
  const shown = written.split("\n", MOST_LINES).join("\n").slice(0, MOST_LETTERS);
  const text = html`${shown}${shown.length < written.length && " … (cut)"}`;
  const width = Math.max(LEAST_WIDTH, info.width - 2 * size);
  const lines = { text, font: `${font} ${size}`, fontfile, width, wrap: "word-char", rgba: true } as const;
  const texts = await sharp({ text: lines }).png().toBuffer({ resolveWithObject: true });
  return sharp(data)
    .extend({
      bottom: texts.info.height + 2 * size,
      right: Math.max(0, texts.info.width + 2 * size - info.width),
      background: "white",
    })
    .composite([{ input: texts.data, left: size, top: info.height + size }])
    .jpeg({ quality: 90 })
    .toBuffer({ resolveWithObject: true });
}
