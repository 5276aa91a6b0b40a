/*
 * Prints a list of blocks as an A4 PDF, from top to bottom. drawPrint writes the title, passes
 * headings to drawHeading and the rest to draw, then numbers the pages and ends the stream. Blocks
 * are drawn strictly one after another, because each starts at the pdf.y that the one before has
 * left. What must stay together asks makeRoom for its height first, which may start a new page.
 * Font and size are state of the PDF too, so they must be set before a text is measured.
 */
import { createRequire } from "node:module";
import PDFDocument from "pdfkit";
import { encode } from "uqr";
import { clamp } from "../../src/base/numbers/clamp.ts";
import { scale } from "../../src/base/numbers/scale.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import type { Picture } from "./notesOnPictures.ts";
import type { Block, PrintedTable } from "./outlineOf.ts";
import type { Print } from "./printForm.ts";
import { render } from "./render.ts";

type Pdf = PDFKit.PDFDocument;
type Heading = Extract<Block, { kind: "page" | "heading" }>;

// The fonts that every PDF reader has lack most letters with accents.
const fontFile = (name: string) => createRequire(import.meta.url).resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`);
const fonts = { regular: fontFile("DejaVuSans"), bold: fontFile("DejaVuSans-Bold") };

/** In points. */
const MARGIN = 48;
const LABEL_WIDTH = 170;
const PADDING = 3;
/** A wider table is printed in parts, each with the columns that say what its rows are about. */
const MOST_COLUMNS = 11;
/** A longer one is broken: to find where it can be wrapped takes time that grows with its square. */
const longWord = /\S{60}(?=\S)/gu;
/** In points. */
const largest = { width: 240, height: 170 };
const pictureSize = { width: 4 * largest.width, height: 4 * largest.height };
const POINTS_PER_PIXEL = 0.75;
/** In points. */
const CODE_SIZE = 90;
/** A code for more couldn't be read from paper, or made at all. */
const LONGEST_CODE = 500;
const colors = { text: "#192434", faint: "#5b6472", line: "#cfd5dd", head: "#eef1f5" };

type PictureOf = (drawing: string) => Promise<Picture>;

export async function drawPrint({ title, subtitle, blocks, folder }: Print): Promise<Pdf> {
  /** A document can name one file a hundred times. */
  const pictureOf = memoize((drawing) => render(JSON.parse(drawing), folder, pictureSize), 100);
  // Pages are held back until the end, because numberPages goes over them again once their count
  // is known.
  const pdf = new PDFDocument({ size: "A4", margin: MARGIN, bufferPages: true, info: { Title: title } });
  write(pdf, printable(title), "bold", 16);
  write(pdf, printable(subtitle), "regular", 9, colors.faint);
  for (const [at, block] of blocks.entries())
    if (block.kind === "page" || block.kind === "heading")
      drawHeading(pdf, block, blocks.slice(at + 1, at + 4));
    else await draw(pdf, block, pictureOf);
  numberPages(pdf);
  pdf.end();
  return pdf;
}

/** Long words are broken. The font has no sign for a tab. */
function printable(text: string): string {
  // A word of 130 letters becomes pieces of 60, 60 and 10; one of 60 stays whole, as another
  // letter must follow. Normalizing comes first, so that a letter and its accent count as one
  // where a joined form exists.
  return text.normalize().replaceAll("\t", "    ").replace(longWord, "$& ");
}

/** It stands on the page of what it is about. */
function drawHeading(pdf: Pdf, { kind, text }: Heading, following: readonly Block[]): void {
  const isPage = kind === "page";
  // Headings directly below must fit on the page too: a page heading above one heading and a
  // picture asks for 110 + 30 + 170 = 310 points. This is -1 if only headings, or nothing, follow;
  // next is then undefined.
  const headings = following.findIndex((block) => block.kind !== "heading");
  const next = following[headings]?.kind;
  const hasPicture = next === "picture" || next === "frame";
  makeRoom(pdf, (isPage ? 110 : 70) + 30 * Math.max(0, headings) + (hasPicture ? largest.height : 0));
  pdf.y += isPage ? 16 : 8;
  write(pdf, printable(text), "bold", isPage ? 13 : 10);
  pdf.y += 3;
}

async function draw(pdf: Pdf, block: Exclude<Block, Heading>, pictureOf: PictureOf): Promise<void> {
  if (block.kind === "picture") return drawPicture(pdf, block, pictureOf);
  if (block.kind === "frame") return drawFrame(pdf, block);
  if (block.kind === "end") return drawLine(pdf);
  if (block.kind === "value") return drawValue(pdf, block.label, printable(block.text));
  // A longer text falls through to the last lines and is printed as a paragraph.
  if (block.kind === "code" && block.text.length <= LONGEST_CODE) return drawCode(pdf, block.text);
  if (block.kind === "table")
    return drawInParts(pdf, {
      ...block,
      heads: block.heads.map(printable),
      rows: block.rows.map((row) => row.map(printable)),
    });
  makeRoom(pdf, 12);
  write(pdf, printable(block.text), "regular", 9);
  pdf.y += 3;
}

function drawLine(pdf: Pdf): void {
  const y = pdf.y + 4;
  pdf
    .moveTo(MARGIN, y)
    .lineTo(pdf.page.width - MARGIN, y)
    .lineWidth(0.5)
    .stroke(colors.line);
  pdf.y = y + 6;
}

function drawValue(pdf: Pdf, label: string, text: string): void {
  const labelHeight = labelHeightOf(pdf, label);
  makeRoom(pdf, labelHeight + 12);
  const { y, page } = pdf;
  pdf.fillColor(colors.faint).text(label, MARGIN, y, { width: LABEL_WIDTH - 10 });
  pdf.fillColor(colors.text).text(text, MARGIN + LABEL_WIDTH, y);
  // If the value ran on to another page, pdf.y counts from the top of that one, and the label's
  // place on the page before no longer matters.
  pdf.y = 3 + (pdf.page === page ? Math.max(pdf.y, y + labelHeight) : pdf.y);
}

/**
 * It also leaves the regular font set at 9 points, which drawValue then draws with. That is why
 * drawTable goes back to 8 after listing a row.
 */
function labelHeightOf(pdf: Pdf, label: string): number {
  return pdf
    .font(fonts.regular)
    .fontSize(9)
    .heightOfString(label, { width: LABEL_WIDTH - 10 });
}

function drawInParts(pdf: Pdf, { heads, rows, totals, leading, isMeasured }: PrintedTable): void {
  const { length } = rows[0] ?? heads;
  const room = isMeasured ? unbrokenColumns(pdf, [heads, ...rows], leading) : MOST_COLUMNS - leading;
  // The first part is drawn even if all columns are leading ones. With 14 columns, 2 of them
  // leading, and room for 9, the parts start at 2 and 11.
  for (let first = leading; first === leading || first < length; first += room) {
    const partOf = (cells: string[]) => [...cells.slice(0, leading), ...cells.slice(first, first + room)];
    const part = { heads: heads.length ? partOf(heads) : [], rows: rows.map(partOf) };
    drawTable(pdf, { ...part, totals: totals && partOf(totals) });
  }
}

/** The head is repeated on each page. A row that is higher than half a page is printed as a list of its values. */
function drawTable(pdf: Pdf, { heads, rows, totals }: Omit<PrintedTable, "leading">): void {
  pdf.font(fonts.regular).fontSize(8);
  const all = totals ? [...rows, totals] : rows;
  const widths = columnWidths(pdf, heads.length ? [heads, ...all] : all);
  // An empty cell is measured as a space, so that a row of empty cells is still one line high.
  const heightOf = (cells: string[]) =>
    2 * PADDING +
    Math.max(
      ...cells.map((text, at) => pdf.heightOfString(text || " ", { width: widths[at] - 2 * PADDING })),
    );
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
  const headHeight = heads.length ? heightOf(heads) : 0;
  if (all.length === 0 && headHeight) {
    makeRoom(pdf, headHeight);
    drawRow(heads, colors.head);
  }
  for (const [index, row] of all.entries()) {
    const { page } = pdf;
    const height = heightOf(row);
    if (height > page.height / 2) {
      for (const [at, text] of row.entries()) drawValue(pdf, heads[at] ?? "", text);
      pdf.fontSize(8);
      continue;
    }
    // Room for the head is asked for as well, because on a new page it is drawn above the row.
    makeRoom(pdf, height + headHeight);
    if (headHeight && (index === 0 || pdf.page !== page)) drawRow(heads, colors.head);
    drawRow(row, row === totals ? colors.head : "white");
  }
  pdf.y += 6;
}

/** Each column gets what its longest word needs, and of the rest a share by its longest text. */
function columnWidths(pdf: Pdf, rows: string[][]): number[] {
  const least = leastWidths(pdf, rows);
  const wanted = columnsIn(rows).map((texts) => widest(pdf, texts));
  const room = widthOf(pdf);
  if (sum(least) > room) return least.map((width) => (width * room) / sum(least));
  // With a room of 500, least widths of 50 and 100 and wanted ones of 100 and 300, the remaining
  // 350 are shared 1 to 3, which gives 137.5 and 362.5.
  return least.map((width, at) => width + ((room - sum(least)) * wanted[at]) / sum(wanted));
}

/** How many columns fit beside the leading ones so that no word of theirs is broken. */
function unbrokenColumns(pdf: Pdf, rows: string[][], leading: number): number {
  const least = leastWidths(pdf.font(fonts.regular).fontSize(8), rows);
  const room = widthOf(pdf) - sum(least.slice(0, leading));
  // Columns are reckoned as wide as the neediest of them, so the number holds for each part. It
  // must not be 0, or drawInParts would never get ahead.
  return clamp(Math.floor(room / Math.max(...least.slice(leading))), 1, MOST_COLUMNS - leading);
}

function leastWidths(pdf: Pdf, rows: string[][]): number[] {
  // Splits at white space except the no-break space, so that what it joins counts as one word.
  const wordsIn = (text: string) => text.split(/[^\S\u00a0]/);
  return columnsIn(rows).map((texts) => Math.min(LABEL_WIDTH, widest(pdf, texts.flatMap(wordsIn))));
}

const columnsIn = (rows: string[][]) => rows[0].map((_, at) => rows.map((row) => row[at]));
const widthOf = ({ page }: Pdf) => page.width - 2 * MARGIN;
const sum = (widths: readonly number[]) => widths.reduce((total, width) => total + width, 0);
const widest = (pdf: Pdf, texts: readonly string[]) =>
  1 + 2 * PADDING + texts.reduce((most, text) => Math.max(most, pdf.widthOfString(text)), 0);

/** The code, with its text for those who only read. */
function drawCode(pdf: Pdf, text: string): void {
  const { data, size } = encode(text, { border: 0 });
  const unit = CODE_SIZE / size;
  drawBeside(pdf, printable(text), CODE_SIZE, (x, y) => {
    for (const [row, line] of data.entries())
      for (const [column, isDark] of line.entries())
        if (isDark) pdf.rect(x + column * unit, y + row * unit, unit, unit);
    pdf.fill("black");
  });
}

async function drawPicture(
  pdf: Pdf,
  block: Block & { kind: "picture" },
  pictureOf: PictureOf,
): Promise<void> {
  const { label, width, fileId, layerId, previewId, notes } = block;
  const drawing = previewId ? { fileId: previewId } : { fileId, layerId, notes };
  const picture = await pictureOf(JSON.stringify(drawing)).catch(() => undefined); // a video, for one
  if (!picture) return drawValue(pdf, label, "(a file that can't be printed)");
  // No more than a quarter of a point for each pixel, which brings the 960 by 680 of pictureSize
  // to 240 by 170. At 960 pixels, a width of 200 gives 150 / 960, so 150 points; one of 600 would
  // give 450 and is held to 240.
  const ratio = Math.min(1 / 4, width ? (width * POINTS_PER_PIXEL) / picture.info.width : 1);
  const height = picture.info.height * ratio;
  drawBeside(pdf, label, height, (x, y) => pdf.image(picture.data, x, y, { height }));
}

function drawFrame(pdf: Pdf, { label, ...size }: Block & { kind: "frame" }): void {
  const [across, down] = [size.width, size.height].map((pixels) => pixels * POINTS_PER_PIXEL);
  const { width, height } = scale(across, down, largest.width, largest.height);
  drawBeside(pdf, label, height, (x, y) => pdf.rect(x, y, width, height).lineWidth(0.5).stroke(colors.line));
}

/** Draws something of this height where values stand, on the same page as its label. */
function drawBeside(pdf: Pdf, label: string, height: number, draw: (x: number, y: number) => void): void {
  // Asks for at least as much as drawValue will, so that drawValue starts no new page and y stays
  // right for both label and drawing.
  makeRoom(pdf, Math.max(height, labelHeightOf(pdf, label) + 12));
  const { y } = pdf;
  drawValue(pdf, label, "");
  draw(MARGIN + LABEL_WIDTH, y);
  pdf.y = Math.max(pdf.y, y + height + 6);
}

function write(pdf: Pdf, text: string, font: keyof typeof fonts, size: number, color = colors.text): void {
  // The x is given because drawValue leaves it at the column of the values; without a y, the text
  // goes on at pdf.y.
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
    // This lies in the bottom margin, below maxY. Without lineBreak: false, PDFKit would start a
    // new page for it.
    pdf.text(`${index + 1} / ${count}`, MARGIN, pdf.page.height - 32, { lineBreak: false });
  }
}
