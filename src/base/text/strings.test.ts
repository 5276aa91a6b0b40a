/*
 * Pins down searches, data key helpers and the shared patterns by examples. Where a table lists
 * accepted and refused texts, the test filters for those that went wrong and expects an empty
 * list, so a failure shows the offending texts themselves.
 */
import { expect, test } from "vitest";
import { searchFor } from "./searchFor";
import {
  getKeyRegexNested,
  getNumberBasedKeyParts,
  regex,
  removeKeyIndices,
  replaceAccented,
  replaceNewLine,
  transferKey,
} from "./strings";

test.each([
  ["zurich", "Zürich"],
  ["STRASSE", "Hauptstraße 5"],
  ["Straße", "HAUPTSTRASSE 5"],
  ["da nang", "Đà Nẵng"],
  ["tromso", "Tromsø"],
])("a search for %s finds %s", (term, text) => {
  expect(searchFor(term)(text)).toBe(true);
});

test("searches ignore accents, and leave what is no text", () => {
  expect(replaceAccented("Crème Brûlée")).toBe("Creme Brulee");
  // Æ and ø don't decompose into a letter and a mark, so they stay here; `searchFor` spells them
  // out in a later step.
  expect(replaceAccented("Ærøskøbing")).toBe("Ærøskøbing");
  expect(replaceAccented(12)).toBe(12);
});

test("each line end becomes one <br>", () => {
  // The pattern needs a line feed, so a lone carriage return stays.
  expect(replaceNewLine("a\r\nb\nc\rd")).toBe("a<br>b<br>c\rd");
});

test("keys are taken apart", () => {
  expect(getNumberBasedKeyParts("items.3.qty")).toEqual(["items", 3, "qty"]);
  expect(getNumberBasedKeyParts("items.3.")).toEqual(["items", 3, null]);
  expect(getNumberBasedKeyParts("")).toEqual([null]);
  // Names that a number conversion would take for numbers.
  expect(getNumberBasedKeyParts("Infinity.12")).toEqual(["Infinity", 12]);
});

// An index goes only when it has a dot on both sides, which is why the 3 at the end of "items.3"
// stays.
test.each([
  ["items.3.qty", "items.qty"],
  ["sec.0.items.12.qty", "sec.items.qty"],
  ["items.3.", "items."],
  ["items.3", "items.3"],
])("%s without its indices is %s", (key, expected) => {
  expect(removeKeyIndices(key)).toBe(expected);
});

// Each row holds a path, a key, and the texts to accept and to refuse, separated by blanks.
// "items." ends without a row index, so the pattern takes the key in whichever row; with null as
// the key, the path is the whole key.
test.each([
  [
    "items.3.",
    "qty",
    "items.3.qty items.3.qty-unit items.3.qty.0.note",
    "items.3.qtyx items.4.qty items.33.qty",
  ],
  ["items.12.", "qty", "items.12.qty", "items.1.qty items.12.3.qty"],
  ["items.", "qty", "items.0.qty items.120.qty-unit", "items.qty items.0.qtys"],
  ["", "total", "total total-note", "totals subtotal"],
  ["items.3.qty", null, "items.3.qty items.3.qty-unit", "items.3.qtyx itemsx3.qty"],
])("the pattern of %s and %s takes what belongs to them", (path, key, accepted, refused) => {
  const pattern = getKeyRegexNested(path, key);
  expect(accepted.split(" ").filter((text) => !pattern.test(text))).toEqual([]);
  expect(refused.split(" ").filter((text) => pattern.test(text))).toEqual([]);
});

// Each index goes in at the position it has in the source: for "sec.items.note", 1 lands at
// position 1 and 345 at position 3. A source without indices leaves the target as it is.
test.each([
  ["items.3.qty", "items.price", "items.3.price"],
  ["sec.1.items.345.qty", "sec.items.note", "sec.1.items.345.note"],
  ["items.3.", "items.qty", "items.3.qty"],
  ["sec.1.items.3.qty", "sec.items", "sec.1.items.3."],
  ["total", "items.qty", "items.qty"],
  ["", "box", "box"],
])("the row of %s carried to %s is %s", (source, target, expected) => {
  expect(transferKey(source, target)).toBe(expected);
});

// The repeated letters stand at the limits: 64 characters before the @ pass and 65 fail, and a
// domain label of 64 is one too long. At 90 or 180 degrees, minutes and seconds must be zero.
test.each<[keyof typeof regex, string[], string[]]>([
  ["singleKey", ["a", "qty-2"], ["2qty", "a.b", "a_b", ""]],
  [
    "email",
    ["jo.o'neil@a-b.example", "a@localhost", `${"a".repeat(64)}@b.c`],
    ["a..b@c.d", ".a@c.d", "a@-b.c", "a@b-.c", `${"a".repeat(65)}@b.c`, `a@${"b".repeat(64)}`, "a b@c.d"],
  ],
  ["latitude", ["90", "-90.00", "+0.5", "89.999"], ["90.1", "91", "05", "1.", "1,5"]],
  ["longitude", [" 180.0", "-179.9", "05.5", "99"], ["180.1", "  5", "200", "005"]],
  [
    "latitudeDMS",
    [`47°22'12.0"N`, `90°00'00.0"s`, `5°60'60"N`],
    [`90°00'01.0"N`, `47°61'0"N`, `47°22'12.0"E`],
  ],
  [
    "longitudeDMS",
    [` 8°32'24.0"E`, `179°59'59.9"w`, `008°1'1"E`, `180°00'00.0"W`],
    [`181°0'0"E`, `180°0'1"E`],
  ],
])("%s accepts whole texts", (name, accepted, refused) => {
  // One pattern can test many texts in turn because none of those named above has the g flag,
  // which would carry a position over.
  expect(accepted.filter((text) => !regex[name].test(text))).toEqual([]);
  expect(refused.filter((text) => regex[name].test(text))).toEqual([]);
});

test("a comparison is taken apart", () => {
  // Dropping the whole match leaves "not", key, operator and value; a missing "not" is undefined.
  const parts = (line: string) => regex.dataCompareSyntax.exec(line)?.slice(1);
  expect(parts(" not items.qty <= 5 pieces")).toEqual(["not", "items.qty", "<=", "5 pieces"]);
  expect(parts("$tag:urgent")).toEqual([undefined, "$tag", ":", "urgent"]);
  // Only a blank after "not" makes it a negation; here it is the key.
  expect(parts("not:1")).toEqual([undefined, "not", ":", "1"]);
  expect(parts("items.0.qty:1")).toBeUndefined();
  expect(parts("qty:")).toBeUndefined();
});
