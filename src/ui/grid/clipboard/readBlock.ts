/** Reads rows of cells from a text: tabs between cells, line breaks between rows, quotes without a meaning. */
export function readBlock(text: string): string[][] {
  return text
    .replace(/(?:\r\n|\n|\r)$/, "")
    .split(/\r\n|\n|\r/)
    .map((row) => row.split("\t"));
}

/** A cell in quotes (doubled ones stand for one), or one without; then what ends it. */
const quotedCell = /(?:"((?:[^"]|"")*)"|([^\t\r\n]*))(\t|\r\n|\n|\r|$)/y;

/** The same, but a cell in quotes may hold tabs and line breaks, as spreadsheets write it. */
export function readQuotedBlock(text: string): string[][] {
  const rows: string[][] = [[]];
  quotedCell.lastIndex = 0;
  while (quotedCell.lastIndex <= text.length) {
    const found = quotedCell.exec(text);
    if (!found) return readBlock(text); // a quote that is never closed is only a character
    const [, quoted, plain, end] = found;
    rows[rows.length - 1].push(quoted?.replaceAll('""', '"') ?? plain);
    if (!end || (quotedCell.lastIndex === text.length && end !== "\t")) break;
    if (end !== "\t") rows.push([]);
  }
  return rows;
}
