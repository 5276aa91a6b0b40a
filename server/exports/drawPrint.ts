import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { join } from "node:path";
import PDFDocument from "pdfkit";
import sharp from "sharp";
import { memoize } from "../../src/base/values/memoize.ts";
import { openPicture } from "../files/openPicture.ts";
import type { Block, Drawing } from "./outlineOf.ts";
import type { Print } from "./printForm.ts";

type Pdf = PDFKit.PDFDocument;

// The fonts that every PDF reader has lack most letters with accents.
const fontFile = (name: string) => createRequire(import.meta.url).resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`);
const fonts = { regular: fontFile("DejaVuSans"), bold: fontFile("DejaVuSans-Bold") };

/** In points. */
const MARGIN = 48;
const LABEL_WIDTH = 170;
const PADDING = 3;
/** A wider table is printed in parts, each with the first column. */
const MOST_COLUMNS = 11;
/** A longer one is broken: to find where it can be wrapped takes time that grows with its square. */
const longWord = /\S{60}(?=\S)/gu;
const pictureSize = { width: 240, height: 170 };
/** A document can name one file a hundred times. */
const pictureAt = memoize(reduced, 100);
const colors = { text: "#192434", faint: "#5b6472", line: "#cfd5dd", head: "#eef1f5" };

export async function drawPrint({ title, subtitle, blocks, folder }: Print): Promise<Pdf> {
  const pdf = new PDFDocument({ size: "A4", margin: MARGIN, bufferPages: true, info: { Title: title } });
  write(pdf, withShortWords(title), "bold", 16);
  write(pdf, withShortWords(subtitle), "regular", 9, colors.faint);
  for (const block of blocks) await draw(pdf, block, folder);
  numberPages(pdf);
  pdf.end();
  return pdf;
}

function withShortWords(text: string): string {
  return text.normalize().replace(longWord, "$& ");
}

async function draw(pdf: Pdf, block: Block, folder: string): Promise<void> {
  if (block.kind === "picture") return drawPicture(pdf, block.label, block, folder);
  if (block.kind === "value") return drawValue(pdf, block.label, withShortWords(block.text));
  if (block.kind === "table")
    return drawInParts(
      pdf,
      block.heads.map(withShortWords),
      block.rows.map((row) => row.map(withShortWords)),
    );
  const isPage = block.kind === "page";
  makeRoom(pdf, isPage ? 110 : 70);
  pdf.y += isPage ? 16 : 8;
  write(pdf, withShortWords(block.text), "bold", isPage ? 13 : 10);
  pdf.y += 3;
}

function drawValue(pdf: Pdf, label: string, text: string): void {
  pdf.font(fonts.regular).fontSize(9);
  const labelHeight = pdf.heightOfString(label, { width: LABEL_WIDTH - 10 });
  makeRoom(pdf, labelHeight + 12);
  const { y, page } = pdf;
  pdf.fillColor(colors.faint).text(label, MARGIN, y, { width: LABEL_WIDTH - 10 });
  pdf.fillColor(colors.text).text(text, MARGIN + LABEL_WIDTH, y);
  pdf.y = 3 + (pdf.page === page ? Math.max(pdf.y, y + labelHeight) : pdf.y);
}

function drawInParts(pdf: Pdf, heads: string[], rows: string[][]): void {
  for (let first = 1; first === 1 || first < heads.length; first += MOST_COLUMNS - 1) {
    const partOf = (cells: string[]) => [cells[0], ...cells.slice(first, first + MOST_COLUMNS - 1)];
    drawTable(pdf, partOf(heads), rows.map(partOf));
  }
}

/** The head is repeated on each page. A row that is higher than half a page is printed as a list of its values. */
function drawTable(pdf: Pdf, heads: string[], rows: string[][]): void {
  pdf.font(fonts.regular).fontSize(8);
  const widths = columnWidths(pdf, [heads, ...rows]);
  const heightOf = (cells: string[]) =>
    2 * PADDING +
    Math.max(...cells.map((text, at) => pdf.heightOfString(text, { width: widths[at] - 2 * PADDING })));
  const drawRow = (cells: string[], background: string) => {
    const { y } = pdf;
    const height = heightOf(cells);
    let x = MARGIN;
    for (const [at, text] of cells.entries()) {
      pdf.rect(x, y, widths[at], height).lineWidth(0.5).fillAndStroke(background, colors.line);
      pdf.fillColor(colors.text).text(text, x + PADDING, y + PADDING, { width: widths[at] - 2 * PADDING });
      x += widths[at];
    }
    pdf.y = y + height;
  };
  for (const [index, row] of rows.entries()) {
    const { page } = pdf;
    if (heightOf(row) > page.height / 2) {
      for (const [at, text] of row.entries()) drawValue(pdf, heads[at], text);
      pdf.fontSize(8);
      continue;
    }
    makeRoom(pdf, heightOf(row) + heightOf(heads));
    if (index === 0 || pdf.page !== page) drawRow(heads, colors.head);
    drawRow(row, "white");
  }
  pdf.y += 6;
}

/** Each column gets what its longest word needs, and of the rest a share by its longest text. */
function columnWidths(pdf: Pdf, rows: string[][]): number[] {
  const widest = (texts: string[]) =>
    1 + 2 * PADDING + texts.reduce((most, text) => Math.max(most, pdf.widthOfString(text)), 0);
  const columns = rows[0].map((_, at) => rows.map((row) => row[at]));
  const least = columns.map((texts) =>
    Math.min(LABEL_WIDTH, widest(texts.flatMap((text) => text.split(/\s/)))),
  );
  const wanted = columns.map(widest);
  const sum = (widths: number[]) => widths.reduce((total, width) => total + width);
  const room = pdf.page.width - 2 * MARGIN;
  if (sum(least) > room) return least.map((width) => (width * room) / sum(least));
  return least.map((width, at) => width + ((room - sum(least)) * wanted[at]) / sum(wanted));
}

async function drawPicture(pdf: Pdf, label: string, drawing: Drawing, folder: string): Promise<void> {
  const picture = await pictureOf(drawing, folder).catch(() => undefined); // a video, for one
  if (!picture) return drawValue(pdf, label, "(a file that can't be printed)");
  const height = picture.info.height / 4;
  makeRoom(pdf, Math.max(height, 40));
  const { y } = pdf;
  drawValue(pdf, label, "");
  pdf.image(picture.data, MARGIN + LABEL_WIDTH, y, { height });
  pdf.y = y + height + 6;
}

/** The layer covers its picture, as on the screen. Without its file, the picture stands alone there, too. */
async function pictureOf({ fileId, layerId }: Drawing, folder: string) {
  const picture = await pictureAt(join(folder, fileId));
  const layerPath = layerId && join(folder, layerId);
  if (!layerPath || !existsSync(layerPath)) return picture;
  const { width, height } = picture.info;
  const layer = await openPicture(await readFile(layerPath));
  const input = await layer.picture.resize(width, height, { fit: "fill" }).png().toBuffer();
  return sharp(picture.data).composite([{ input }]).jpeg().toBuffer({ resolveWithObject: true });
}

/** The renderer gets the bytes alone: it would take other files that a drawing names from the folder of its path. */
async function reduced(path: string) {
  const { picture } = await openPicture(await readFile(path));
  return picture
    .resize(4 * pictureSize.width, 4 * pictureSize.height, { fit: "inside" })
    .flatten({ background: "white" })
    .jpeg()
    .toBuffer({ resolveWithObject: true });
}

function write(pdf: Pdf, text: string, font: keyof typeof fonts, size: number, color = colors.text): void {
  pdf.font(fonts[font]).fontSize(size).fillColor(color).text(text, MARGIN);
}

function makeRoom(pdf: Pdf, height: number): void {
  if (pdf.y + height > pdf.page.maxY()) pdf.addPage();
}

function numberPages(pdf: Pdf): void {
  const { count } = pdf.bufferedPageRange();
  for (let index = 0; index < count; index++) {
    pdf.switchToPage(index);
    pdf.font(fonts.regular).fontSize(8).fillColor(colors.faint);
    pdf.text(`${index + 1} / ${count}`, MARGIN, pdf.page.height - 32, { lineBreak: false });
  }
}
