/*
 * Pins down the formula language from the outside: operators, limits, decimals, rows, the function
 * library and the schema check. Formulas without data go straight through `AppMath.eval`; those
 * with placeholders go through the `run` helper, which builds the inputs, binds them to rows and
 * returns the results by data key. Most cases are tables of a formula and its result, where null
 * stands both for a formula that can't be read and for one that fails.
 */
import { afterEach, describe, expect, it } from "vitest";
import { ManualClock, setClock } from "../dates/clock";
import type { DataEntry } from "../entries/DataEntry";
import { randomFrom } from "../testing/randomFrom";
import { AppMath } from "./AppMath";
import type { FormulaData, FormulaInput } from "./bindRows";
import { Engine } from "./Engine";

// Runs after every test, so that the clock set in "knows today" doesn't carry over into later
// ones.
afterEach(() => setClock());

/** Lists of entries stand for repeated keys, anything else for itself. */
function data(inputs: Record<string, unknown>): FormulaData {
  // One entry with a "k" is enough to make the list repeated data. `[1, 2]` has none and goes in
  // as a single value, as does an empty list.
  const isRecords = (input: unknown): input is DataEntry[] =>
    Array.isArray(input) && input.some((entry) => typeof entry === "object" && "k" in entry);
  return new Map(
    Object.entries(inputs).map(([name, input]): [string, FormulaInput] => [
      name,
      isRecords(input) ? { records: input } : { value: input },
    ]),
  );
}

function rows(key: string, values: Record<string, unknown>): DataEntry[] {
  // Integer-like names come out of `Object.entries` in ascending order, so rows written as 10, 0,
  // 2 arrive as 0, 2, 10.
  return Object.entries(values).map(([row, v]) => ({ k: key.replace("#", row), v }));
}

function run(formula: string, inputs: Record<string, unknown>, target: string) {
  // A plain object, so that `toEqual` compares the keys along with the results. `AppMath.run` has
  // turned lists into null by then.
  return Object.fromEntries(AppMath.run(formula, data(inputs), target));
}

describe("expressions", () => {
  it("gives up where an expression would go through endless texts", () => {
    // Each text is allowed by itself; it is their sum that counts. Ten of them, 10 million
    // characters, still pass, while thirty exceed the work allowed to one evaluation.
    const countOften = (times: number) => Array(times).fill("count(repeat('a', 1000000))").join("+");
    expect(AppMath.eval(countOften(10))).toBe(10_000_000);
    expect(AppMath.eval(countOften(30))).toBeNull();
  });

  // The first case shows the precedence: 4 ** 2 is 16, times 3 is 48, % 5 leaves 3, plus 2 gives
  // 5. Comparisons must not show binary noise: plain JavaScript makes 10.3 - 10 slightly more than
  // 0.3. The longest text allowed has 1,000,000 characters, so joining two halves fails by the
  // comma between them.
  it.each([
    ["2 + 3 * 4 ** 2 % 5", 5],
    ["'5' + 3", "53"],
    ["5 - '3'", 2],
    ["[1, 2] + 3", "1,23"],
    ["null + 1", 1],
    ["'10' < '9'", true],
    ["10 < 9", false],
    ["'5' == 5", true],
    ["'5' === 5", false],
    ["null == 0", false],
    ["true == '1'", true],
    ["[1] == 1", true],
    ["value == value && [1] != [1]", true],
    ["2 ** 3 ** 2", 512],
    ["-2 ** 2", null],
    ["(-2) ** 2", 4],
    ["2 ** -1", 0.5],
    ["0.1 + 0.2 + ''", "0.3"],
    ["10.3 - 10 <= 0.3 && 10 - 9.8 <= 0.2", true],
    ["0.6 / 0.2 === 3 && 0.6 % 0.2 === 0", true],
    ["1 / 3 * 3 === 1", true],
    ["1 / 3", 1 / 3],
    ["1e21 + ''", "1e+21"],
    ["'Total (net) {x}'", "Total (net) {x}"],
    ["'a\\x41\\u0042\\n\\q'", "aAB\nq"],
    ["'open", null],
    ["repeat('a', 1000000)[0] + repeat('a', 999999) === repeat('a', 1000000)", true],
    ["repeat('a', 1000000) + 'a' ? 'longer' : ''", null],
    ["join([repeat('a', 500000), repeat('a', 500000)])", null],
    ["1 > 2 ? missing() : 'no';", "no"],
    ["1;;", null],
    ["'abc'.length + 'abc'[1]", "3b"],
    ["[1, 2][5]", null],
    ["[1, 2]['']", null],
    ["null.name", null],
    ["constructor('x')", null],
    ["window", null],
    ["x = 1", null],
    ["", null],
  ])("%s", (formula, result) => {
    expect(AppMath.eval(formula)).toEqual(result);
  });

  it("knows the component's value", () => {
    expect(AppMath.eval("value > 3 ? 'red' : ''", 4)).toBe("red");
    expect(AppMath.eval("value", Number.NaN)).toBeNull();
  });

  it("never reads a value as a part of the formula", () => {
    // The braces and the quote in `a` would change the formula if values were pasted into its
    // text. Bound separately, they are just characters, followed by "x".
    expect(run("{a} + {b}", { a: "{b}'+1", b: "x" }, "total")).toEqual({ total: "{b}'+1x" });
  });
});

it("works with decimals as on paper", () => {
  const random = randomFrom(44);
  // The test itself counts in whole millionths.
  const decimal = (digits: bigint, places: number) => Number(`${digits}e-${places}`);
  const roundedTo = (places: number, millionths: bigint) => {
    // The number of millionths in one step of the last place: 10,000 for two places. `places`
    // can't exceed 6, as a negative BigInt exponent throws.
    const unit = 10n ** BigInt(6 - places);
    // Half a step up, then down to a whole step, so halves go towards positive infinity: 1.005 is
    // 1,005,000, becomes 1,010,000 and gives 1.01, while -2.5 gives -2.
    const up = millionths + unit / 2n;
    // BigInt's % keeps the sign of the dividend, hence the second one. For -2.7 to no places, `up`
    // is -2,200,000 with a remainder of 800,000, which leads to -3; plain division would cut it to
    // -2.
    return decimal((up - (((up % unit) + unit) % unit)) / unit, places);
  };
  for (let time = 0; time < 2000; time += 1) {
    const unit = 10 ** random(7);
    // Whole multiples of `unit` end in zeros, which varies the number of decimals: a unit of 1,000
    // leaves three at most.
    const [a, b] = [0, 0].map(() => BigInt((random(2_000_000_000 / unit) - 1_000_000_000 / unit) * unit));
    const places = random(6);
    const inputs = { a: decimal(a, 6), b: decimal(b, 6), sum: decimal(a + b, 6) };
    // The scales follow from counting in millionths: a product counts in units of 1e-12, and half
    // of a sum is five times as many units of 1e-7. `sum` is converted from the exact total, so
    // taking `a` away again must give exactly `b` under all four comparisons.
    const expected = {
      "{a} + {b}": inputs.sum,
      "{a} - {b}": decimal(a - b, 6),
      "{a} * {b}": decimal(a * b, 12),
      "sum([{a}, {b}, {b}])": decimal(a + b + b, 6),
      "avg([{a}, {b}])": decimal((a + b) * 5n, 7),
      [`round({a}, ${places})`]: roundedTo(places, a),
      "{a} < {b}": a < b,
      "{sum} - {a} <= {b} && {sum} - {a} >= {b} && {sum} - {a} == {b} && {sum} - {a} === {b}": true,
    };
    for (const [formula, result] of Object.entries(expected))
      expect(run(formula, inputs, "x").x, `${formula} of ${JSON.stringify(inputs)}`).toBe(result);
  }
});

describe("rows", () => {
  it("gives each row its own values, in row order", () => {
    // Row 10 has to come after row 2, by number and not as text.
    const qty = rows("tbl.#.qty", { 10: 3, 0: 1, 2: 2 });
    expect(run("join({tbl.qty})", { "tbl.qty": qty }, "total")).toEqual({ total: "1,2,3" });
    expect(run("{tbl.qty} * {price}", { "tbl.qty": qty, price: 2 }, "tbl.total")).toEqual({
      "tbl.0.total": 2,
      "tbl.2.total": 4,
      "tbl.10.total": 6,
    });
  });

  it("hands outer values to inner rows and inner ones to outer rows as lists", () => {
    const inner = [
      { k: "a.1.b.0.y", v: 1 },
      { k: "a.1.b.1.y", v: 2 },
      { k: "a.2.b.0.y", v: 3 },
    ];
    const outer = rows("a.#.x", { 1: 10, 2: 20 });
    // Each inner row takes the `x` of the outer row around it: 1 + 10 and 2 + 10 in row 1, 3 + 20
    // in row 2.
    expect(run("{a.b.y} + {a.x}", { "a.b.y": inner, "a.x": outer }, "a.b.c")).toEqual({
      "a.1.b.0.c": 11,
      "a.1.b.1.c": 12,
      "a.2.b.0.c": 23,
    });
    // The other way round, an outer row gets the list of its inner values. Both sums are 3, from 1
    // + 2 and from 3 alone.
    expect(run("sum({a.b.y})", { "a.b.y": inner }, "a.sum")).toEqual({ "a.1.sum": 3, "a.2.sum": 3 });
  });

  // A target column without known rows gives no results at all, but a target that names row 2
  // gives one there. A list as the result becomes null, whereas infinity is kept.
  it.each([
    ["count({tbl.qty})", { "tbl.qty": null }, "total", { total: 0 }],
    ["{x} + 1", { x: 1 }, "tbl.total", {}],
    ["{x} + 1", { x: 1 }, "tbl.2.total", { "tbl.2.total": 2 }],
    ["{x}", { x: [1, 2] }, "total", { total: null }],
    ["{unknown}", {}, "total", { total: null }],
    ["{x} == {x}", { x: [1] }, "total", { total: false }],
    ["{x-}.display", { "x-": { display: "Red" } }, "total", { total: "Red" }],
    ["1 / 0", {}, "total", { total: Number.POSITIVE_INFINITY }],
  ])("%s for %j", (formula, inputs, target, result) => {
    expect(run(formula, inputs, target)).toEqual(result);
  });
});

describe("functions", () => {
  // Positions in `getAt` start at 1, or at -1 from the end, so 0 finds nothing. `count` takes '2'
  // and 2 for equal; `index`, `unique` and `anyMatch` don't. Parts of days are cut off towards
  // zero: -1.7 goes back one day. A month added to 31 January runs past the end of February, to 2
  // March. Weeks start on Monday, which leaves Sunday 3 January 2021 in week 53.
  it.each([
    ["sum(null)", 0],
    ["avg([1, 2, 6])", 3],
    ["join([])", null],
    ["join([1, null, 'a'], '-')", "1--a"],
    ["min([3, null, 1])", 1],
    ["min([1, 5], 0)", 1],
    ["max(2, 10, '9')", 10],
    ["min()", null],
    ["round(1.005, 2)", 1.01],
    ["round(1.5 / 3 * 0.29, 3)", 0.145],
    ["round(1234, -2)", 1200],
    ["round(-2.5)", -2],
    ["round('2.5')", null],
    ["getAt([10, 20, 30], -1)", 30],
    ["getAt([10, 20, 30], [1, 3])", [10, 30]],
    ["getAt([10, 20, 30], 0)", null],
    ["count('a,b,c', ',')", 2],
    ["count('', '')", -1],
    ["count(['1', '2'], 2)", 1],
    ["count([null, 1], null)", 1],
    ["index(['1', '2'], 2)", -1],
    ["index('abc', 'c', 1)", 3],
    ["indexes('abca', 'a')", [0, 3]],
    ["toNumber('1,5')", null],
    ["toNumber('')", 0],
    ["toNumber(['1', 'x'])", [1, "x"]],
    ["substr('abcdef', -3, 2)", "de"],
    ["repeat('ab', -1)", null],
    ["split('abc', '')", ["a", "b", "c"]],
    ["unique([1, '1', 1])", [1, "1"]],
    ["any(null, ['', [false]])", false],
    ["any(0)", true],
    ["anyLike(['Cracked', 1], 'CRACK')", true],
    ["anyMatch(['5'], 5)", false],
    ["day('2024-03-05')", 5],
    ["day('')", null],
    ["day('soon')", Number.NaN],
    ["week('2021-01-03')", 53],
    ["week('2021-01-04')", 1],
    ["addMonths('2024-01-31', 1)", "2024-03-02"],
    ["addDays('2024-03-05', -1.7)", "2024-03-04"],
    ["addDays('2024-03-05', 'x')", null],
    ["addDays('2024-03-05', 7612345678901)", null], // a barcode
    ["count(now(repeat('c', 1000)))", null],
    ["timespan('08:30', '17:00', 'h')", 8.5],
    ["timespan('2024-03-01', '2024-04-01', 'd')", 31],
    ["timespan('08:30', '2024-03-01')", Number.NaN],
    ["haversine('52.0, 4.0', '52.0, 4.0')", 0],
    ["haversine('52.0, 4.0', '53.0, 4.0 (12m)')", 111195],
    ["haversine('52°0\\'0\"N 4°0\\'0\"E', '52.0 4.0')", 0],
    ["haversine('52.0,4.0', '52.0, 4.0')", null],
    ["aql_samplesize_single(500, 'Level II', '1.0')", 50],
    ["aql_samplesize_single(500, 'II')", 50],
    ["aql_samplesize_single(1, 'II', '1.0')", null],
    ["aql_samplesize_single(10, 'II', '1.0')", 10],
    ["aql_samplesize_single(500, 'II', '0')", null],
    ["aql_allowed_single(500, 'II', 10)", 10],
    ["aql_allowed_single(500, 'II', '0')", 0],
    ["aql_samplesize_double(500, 'II', '1.0')", 32],
    ["aql_allowed_double(500, 'II', '1.0', 2)", 1],
    ["aql_double_rounds(500, 'II', '1.0', 1)", 2],
  ])("%s", (formula, result) => {
    expect(AppMath.eval(formula)).toEqual(result);
  });

  it("knows today", () => {
    // Months count from 0 here, so 2 is March.
    setClock(new ManualClock(new Date(2024, 2, 5, 9, 7).getTime()));
    expect(AppMath.eval("[now(), now('d M Y, H:i'), day(), week()]")).toEqual([
      "2024-03-05",
      "05 Mar 2024, 09:07",
      5,
      10,
    ]);
  });
});

it("refuses a schema with a key that occurs twice", () => {
  const engine = new Engine();
  engine.init([{ key: "tbl.photo", type: "file" }]);
  // A key with a row index finds the field that the schema lists without one.
  expect(engine.getDataFieldType("tbl.12.photo")).toBe("file");

  const twice = [1, 2].map(() => ({ key: "a", name: "Order", type: "string" }));
  expect(() => engine.init(twice)).toThrow("Duplicate data-field found in schema. There twice: a (Order)");
  // The throw isn't all: the engine must also stop counting as valid, although an earlier schema
  // was accepted. `Calculations.settle` checks `isValid()` and works out nothing when it is false.
  expect(engine.isValid()).toBe(false);
});
