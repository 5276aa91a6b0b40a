/*
 * Checks the markup of label jobs by reducing it to the lines a reader would see, and tries the
 * patterns for typed pages and printer addresses against good and bad texts.
 */
import { expect, test } from "vitest";
import { labelJob } from "./labelJob";
import { isPrinterAddress } from "./Printer";
import { PAGES } from "./pagesToPrint";

const job = { content: null, link: "https://vexo.example/?form=1&a", pagesTotal: 0, pages: "", copies: 1 };

/** What a label says, line by line; the code as its address in brackets. */
function read(markup: string): string[] {
  // Contents are taken out of their tags first; the last replacement then strips the tags that
  // remain, such as those for alignment.
  const text = markup
    .replace(/<text[^>]*>(.*?)<\/text>/g, "$1")
    .replace(/<qrcode[^>]*>(.*?)<\/qrcode>/g, "[$1]")
    .replace(/<cutpaper[^>]*>/g, "&#10;✂&#10;")
    .replace(/<[^>]*>/g, "");
  return text.split("&#10;").map((line) => line.trim());
}

function pagesOf(pages: string, pagesTotal: number, copies = 1): string[] {
  // Keeps lines such as "3/9". The code's line ends in a bracket and so drops out.
  return read(labelJob({ ...job, pages, pagesTotal, copies })).filter((line) => /^\S+\/\d+$/.test(line));
}

test("a label without pages has its text, its code and a cut", () => {
  // One character more than the 29 that fit on a line, so the last x moves to a line of its own.
  const content = `Lot <7>\n\n${"x".repeat(30)}`;
  expect(read(labelJob({ ...job, content }))).toEqual([
    "Lot &lt;7&gt;",
    "",
    "x".repeat(29),
    "x",
    "",
    "[https://vexo.example/?form=1&amp;a]",
    "✂",
    "",
  ]);
});

// Reversed ends are put in order, half ranges mean one page, and a text that names no page means
// all. Named pages are not held to the total, hence "7/3".
test.each([
  ["", 3, ["1/3", "2/3", "3/3"]],
  ["", 1, ["1/1"]],
  ["5-3", 9, ["3/9", "4/9", "5/9"]],
  ["1--2,,7", 3, ["1/3", "2/3", "7/3"]],
  ["-2,2-", 3, ["2/3", "2/3"]],
  ["-", 2, ["1/2", "2/2"]],
])("the pages %j of %i are printed in their order", (pages, total, labels) => {
  expect(pagesOf(pages, total)).toEqual(labels);
});

test("copies repeat the whole job", () => {
  expect(pagesOf("1,2", 2, 3)).toEqual(["1/2", "2/2", "1/2", "2/2", "1/2", "2/2"]);
});

test("texts that are no pages, or no printer's address, are refused", () => {
  const pages = ["", "1", "1-3,5,10-12", "0", "1,", ",1", "1-", "1-2-3", "1, 2"];
  expect(pages.filter((text) => PAGES.test(text))).toEqual(["", "1", "1-3,5,10-12"]);
  const addresses = [
    "192.168.1.20",
    "https://10.0.0.255",
    "http://1.2.3.4",
    "0.1.2.3",
    "10.0.0.256",
    "10.0.0.010",
    "10.0.0",
    "10.0.0.1/x",
    "ftp://10.0.0.1",
  ];
  expect(addresses.filter(isPrinterAddress)).toEqual(addresses.slice(0, 3));
});
