/*
 * Checks the way of a filter between the text that administrators type and the groups of
 * conditions made from it. Reading, writing and the refusal before saving are tested apart, then
 * reading and writing as a round trip. Cases run with and without a schema, since field names and
 * types change what a text means. One test changes the shared number separators for a while and
 * has to restore them.
 */
import { expect, test } from "vitest";
import { separators } from "../numbers/numberFormat";
import { type Condition, Restrictor } from "./restrictor";

const schema = [{ key: "k1", name: "Weight" }, { key: "k2" }];
const is = (k: string, v: Condition["v"], symbol: Condition["symbol"] = ":", negate = false): Condition => ({
  k,
  v,
  symbol,
  negate,
});

// OR starts a new group, AND adds to the current one, and neither counts inside a quoted value.
// What can't be read is dropped and only clears the flag: "a:1 AND 9x:2" keeps its first
// condition. The long number stays a text because a JavaScript number would lose its last digits.
test.each([
  ['a:1 AND b:"x" OR not c>=2.5', [[is("a", 1), is("b", "x")], [is("c", 2.5, ">=", true)]], true],
  ['a:"5"', [[is("a", "5")]], true],
  ["a:NULL", [[is("a", null)]], true],
  ["a:True", [[is("a", true)]], true],
  ["a:0x10", [[is("a", 16)]], true],
  ["a:Infinity", [[is("a", "Infinity")]], true],
  ['a:she said "hi"', [[is("a", "she said hi")]], true],
  ["a:1 and b:2", [[is("a", "1 and b:2")]], true],
  ["a:1 OR", [[is("a", "1 OR")]], true],
  ["$tag:urgent", [[is("$tag", "urgent")]], true],
  ["a.b-c<=NOW(7)\r\nAND\tb:2", [[is("a.b-c", "NOW(7)", "<="), is("b", 2)]], true],
  ["a = 1", [], false],
  ["a:", [], false],
  ["a: ", [], false],
  ["$tag>1", [], false],
  ["", [], false],
  ["a:1 AND 9x:2", [[is("a", 1)]], false],
  [
    'dept:"HEALTH AND SAFETY" AND b:"X OR Y" OR c:1',
    [[is("dept", "HEALTH AND SAFETY"), is("b", "X OR Y")], [is("c", 1)]],
    true,
  ],
  ['a:"x" y AND b:1', [[is("a", "x y"), is("b", 1)]], true],
  ["a:340123450000000019", [[is("a", "340123450000000019")]], true],
  ['a:"open AND b:1', [[is("a", "open"), is("b", 1)]], true],
])("%j is read as its groups of conditions", (text, groups, isValid) => {
  expect(Restrictor.serializer(text)).toEqual({ segments: groups.map((data) => ({ data })), isValid });
});

test.each([
  ["Weight>5", "k1", "Weight>5"],
  ["k1>5", "k1", "Weight>5"],
  ["k2>5", "k2", "k2>5"],
  ["Height>5", undefined, ""],
  ["$tag:urgent", undefined, ""],
])("with a schema %s means %s", (text, key, written) => {
  const restrictor = Restrictor.serializer(text, schema);
  // A name that the schema lacks leaves no segment at all, hence the optional access; the empty
  // list is then written as an empty text.
  expect(restrictor.segments[0]?.data[0].k).toBe(key);
  expect(Restrictor.converter(restrictor, schema)).toBe(written);
});

test("a number may have the user's decimal comma where no text is meant, and is then written with a point", () => {
  const fields = [
    { key: "k1", name: "Weight", type: "number" },
    { key: "k2", name: "Code", type: "string" },
  ];
  const written = (text: string, schema?: typeof fields) =>
    Restrictor.converter(Restrictor.serializer(text, schema), schema);
  // The separators are one object that the parser reads too, so a copy of the values is needed to
  // put them back.
  const usual = { ...separators };
  Object.assign(separators, { decimal: ",", thousands: "." });
  expect(written('Weight:1,5 AND Weight<1.200,5 AND Code:1,5 AND Weight:"1,5"', fields)).toBe(
    'Weight:1.5 AND Weight<1200.5 AND Code:"1,5" AND Weight:"1,5"',
  );
  // Without a schema the symbol decides: an order comparison expects a number, equality leaves the
  // text as typed.
  expect(written("a>1,5 AND b:1,5")).toBe('a>1.5 AND b:"1,5"');
  expect(written("Weight>1.250 AND Weight:12.000 AND Code:1.250", fields)).toBe(
    "Weight>1250 AND Weight:12000 AND Code:1.25",
  );
  // The outer call reads the inner one's result again. The added zero keeps it from matching the
  // pattern of thousands, so the value survives.
  expect(written(written("Weight>1,125", fields) ?? "", fields)).toBe("Weight>1.1250"); // 1.125 would be 1125
  Object.assign(separators, usual);
  expect(written("Weight>1,5", fields)).toBe('Weight>"1,5"');
});

test("a written text reads back as the same conditions", () => {
  const segments = [
    { data: [is("dept", "HEALTH AND SAFETY"), is("a", null, "<", true), is("b", -0.5)] },
    { data: [is("$tag", "1 OR 2"), is("c", false), is("d", "")] },
  ];
  const text = 'dept:"HEALTH AND SAFETY" AND not a<null AND b:-0.5 OR\n$tag:"1 OR 2" AND c:false AND d:""';
  expect(Restrictor.converter({ segments })).toBe(text);
  expect(Restrictor.serializer(text)).toEqual({ segments, isValid: true });
  expect(Restrictor.converter({ segments: [{ data: [{ k: "x" }] }] }, schema)).toBe("x:null");
  expect([Restrictor.converter(undefined), Restrictor.converter({})]).toEqual([undefined, undefined]);
});

// Null, NOW with parentheses and a field in braces pass without being a day. The time field isn't
// held to this rule, so "Start>=9" is fine.
test.each([
  ["Due>=01 Mar 2026", true],
  ["Due:2026-03-01 AND Due<NOW(+7) AND not Due:null", true],
  ['Due:"{Begun}" AND Start>=9', true],
  ["Due>=March", false],
  ["Due>5", false],
  ["Due>NOW", false],
])("a day is compared with days: %s", (text, isValid) => {
  const fields = [
    { key: "k1", name: "Due", type: "date" },
    { key: "k2", name: "Start", type: "time" },
  ];
  expect(Restrictor.serializer(text, fields).isValid).toBe(isValid);
});

test("only a text that restricts wrongly is refused", () => {
  expect(["", " \n", undefined, "a:1"].map((text) => Restrictor.check(text))).toEqual(
    Array(4).fill(undefined),
  );
});

// Lowercase joins are looked for first, with quoted values emptied. "salt and pepper" passes
// because no comparison follows its "and".
test.each([
  ["Weight:1 AND nonsense", "nonsense"],
  ["Weight:1 AND not Height>5 OR k2:3", "not Height>5"],
  ["Weight:1 and not k2:2", "Weight:1 and not k2:2"],
  ["k2:3 AND Weight:1 OR", "Weight:1 OR"],
  ['k2:"1 and Weight:2" AND k2:salt and pepper', undefined],
])("the filter %j is refused where it can't be read: %j", (text, named) => {
  const refusal = Restrictor.check(text, schema);
  // Without a refusal the chain ends in undefined, as the last row expects; otherwise the part
  // after the first colon and space is compared.
  expect(refusal?.startsWith("Invalid filter") && refusal.slice(refusal.indexOf(": ") + 2)).toBe(named);
});
