import { createRequire } from "node:module";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import PDFDocument from "pdfkit";
import sharp from "sharp";
import type { FileStore } from "../files/openFileStore.ts";
import { fileNameOf, type PlannedFile } from "./Export.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { type Block, outlineOf, type PrintOptions } from "./outlineOf.ts";

type Pdf = PDFKit.PDFDocument;

// The fonts that every PDF reader has lack most letters with accents.
const fontFile = (name: string) => createRequire(import.meta.url).resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`);
const fonts = { regular: fontFile("DejaVuSans"), bold: fontFile("DejaVuSans-Bold") };

/** In points. */
const MARGIN = 48;
const LABEL_WIDTH = 170;
const PICTURE = { width: 240, height: 170 };
const colors = { text: "#192434", faint: "#5b6472", line: "#cfd5dd", head: "#eef1f5" };

/** A plain PDF of a document: its captions, values, tables and pictures, without the layout of its pages. */
export function printForm(form: ExportedForm, files: FileStore, options?: PrintOptions): PlannedFile {
  return {
    name: fileNameOf(form.title, "pdf"),
    type: "application/pdf",
    async write() {
      const pdf = new PDFDocument({
        size: "A4",
        margin: MARGIN,
        bufferPages: true,
        info: { Title: form.title },
      });
      write(pdf, form.title, "bold", 16);
      write(
        pdf,
        `${form.template.name} · ${form.form.content.lastChange.slice(0, 10)}`,
        "regular",
        9,
        colors.faint,
      );
      for (const block of outlineOf(form, options)) await draw(pdf, block, files);
      numberPages(pdf);
      pdf.end();
      return buffer(pdf);
    },
  };
}

async function draw(pdf: Pdf, block: Block, files: FileStore): Promise<void> {
  if (block.kind === "picture") return drawPicture(pdf, block.label, join(files.folder, block.fileId));
  if (block.kind === "value") return drawValue(pdf, block.label, block.text);
  if (block.kind === "table") return drawTable(pdf, block.heads, block.rows);
  const isPage = block.kind === "page";
  makeRoom(pdf, isPage ? 110 : 70);
  pdf.y += isPage ? 16 : 8;
  write(pdf, block.text, "bold", isPage ? 13 : 10);
  pdf.y += 3;
}

function drawValue(pdf: Pdf, label: string, text: string): void {
  pdf.font(fonts.regular).fontSize(9);
  const labelHeight = pdf.heightOfString(label, { width: LABEL_WIDTH - 10 });
  makeRoom(pdf, labelHeight + 12);
  const { y, page } = pdf;
  pdf.fillColor(colors.faint).text(label, MARGIN, y, { width: LABEL_WIDTH - 10 });
  pdf.fillColor(colors.text).text(text.normalize(), MARGIN + LABEL_WIDTH, y);
  pdf.y = 3 + (pdf.page === page ? Math.max(pdf.y, y + labelHeight) : pdf.y);
}

function drawTable(pdf: Pdf, heads: string[], rows: string[][]): void {
  pdf.font(fonts.regular).fontSize(8).fillColor(colors.text);
  pdf.table({
    position: { x: MARGIN, y: pdf.y },
    maxWidth: pdf.page.width - 2 * MARGIN,
    defaultStyle: { border: 0.5, borderColor: colors.line, padding: 3 },
    data: [
      heads.map((text) => ({ text, backgroundColor: colors.head })),
      ...rows.map((row) => row.map((text) => text.normalize())),
    ],
  });
  pdf.y += 6;
}

async function drawPicture(pdf: Pdf, label: string, path: string): Promise<void> {
  const picture = await sharp(path)
    .rotate()
    .resize(4 * PICTURE.width, 4 * PICTURE.height, { fit: "inside" })
    .flatten({ background: "white" })
    .jpeg()
    .toBuffer({ resolveWithObject: true })
    .catch(() => undefined); // a video, for one
  if (!picture) return drawValue(pdf, label, "(a file that can't be printed)");
  const height = picture.info.height / 4;
  makeRoom(pdf, Math.max(height, 40));
  const { y } = pdf;
  drawValue(pdf, label, "");
  pdf.image(picture.data, MARGIN + LABEL_WIDTH, y, { height });
  pdf.y = y + height + 6;
}

function write(pdf: Pdf, text: string, font: keyof typeof fonts, size: number, color = colors.text): void {
  pdf.font(fonts[font]).fontSize(size).fillColor(color).text(text.normalize(), MARGIN);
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
