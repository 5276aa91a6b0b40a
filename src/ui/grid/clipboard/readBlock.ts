/** A cell in quotes (doubled ones stand for one), or one without; then what ends it. */
const CELL_PATTERN = /(?:"([^"]*(?:""[^"]*)*)"(?=[\t\r\n]|$)|([^\t\r\n]*))(\t|\r\n|\r|\n|$)/g;

/**
 * Reads rows of cells from a text: tabs between cells, line breaks between rows. Spreadsheets put quotes around a cell
 * that holds tabs, line breaks or quotes; other quotes are part of the text.
 */
export function readBlock(text: string): string[][] {
  const rows: string[][] = [[]];
  for (const [, quoted, plain, end] of text.replace(/(?:\r\n|\r|\n)$/, "").matchAll(CELL_PATTERN)) {
    rows[rows.length - 1].push(quoted === undefined ? plain : unquote(quoted));
    if (!end) break;
    if (end !== "\t") rows.push([]);
  }
  return rows;
}

/** The text that `readBlock`, and a spreadsheet, read as these rows: the last line break counts only after an empty row. */
export function writeBlock(rows: readonly (readonly string[])[]): string {
  const quote = (cell: string) => (/^"|[\t\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);
  const lines = rows.map((cells) => cells.map(quote).join("\t"));
  return lines.join("\n") + (lines.at(-1) ? "" : "\n");
}

function unquote(content: string): string {
  return /["\t\r\n]/.test(content) ? content.replaceAll('""', '"') : `"${content}"`;
}
