/** A cell, in quotes or not, and what ends it. A quote that nothing closes is an ordinary character. */
const CELL = /(?:"([^"]*(?:""[^"]*)*)"(?=[\t\r\n]|$)|([^\t\r\n]*))(\t|\r\n|\r|\n|$)/g;

/** The rows of cells in tab-separated text, as spreadsheets copy it. Cells in quotes may hold tabs and new lines. */
export function readTabSeparated(text: string): string[][] {
  const content = text.replace(/(?:\r\n|\r|\n)$/, "");
  const rows: string[][] = [];
  let row: string[] = [];
  for (const [, quoted, plain, end] of content ? content.matchAll(CELL) : []) {
    row.push(quoted?.replaceAll('""', '"') ?? plain);
    if (end === "\t") continue;
    rows.push(row);
    row = [];
    if (!end) break;
  }
  return rows;
}
