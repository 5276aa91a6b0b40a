/*
 * Guards the built-in tables by their row counts and by samples from them, as most of the rows are
 * generated from compact text or a formula.
 */
import { expect, test } from "vitest";
import { Data } from "./Data";

test("the tables are complete", () => {
  const sizes = Object.entries(Data).map(([name, rows]) => [name, rows?.length]);
  expect(Object.fromEntries(sizes)).toEqual({
    clientCategories: 6,
    countries: 249,
    currencies: 155,
    incoterms: 11,
    material_colors: 41,
    aql_inspectionlevels: 7,
    aql_pct: 10,
    aql_codeletters: 15,
    aql_sampling_single: 16,
    aql_sampling_double: 16,
  });
  expect(Data.countries[1]).toEqual({ t: "ÅLAND ISLANDS", v: "AX" });
  expect(Data.currencies.at(-1)).toEqual({ t: "ZMW" });
  expect(Data.noSuchList).toBeUndefined();
});

const limits = ["0.25", "0.4", "0.65", "1.0", "1.5", "2.5", "4.0", "6.5", "10"] as const;

test.each([
  ["A", "> > > > > > > 0 >", "> > > > > > > single >"],
  ["B", "> > > > > > 0 < >", "> > > > > > single < >"],
  ["H", "0 < > 1 2 3 5 7 10", "single|<|>|0 2 1|0 3 3|1 3 4|2 5 6|3 6 9|5 9 12"],
  ["R", "10 14 21 < < < < < <", "5 9 12|7 11 18|11 16 26|<|<|<|<|<|<"],
])("the sampling plans of %s", (letter, single, double) => {
  // Reads a plan in the order of `limits`, as text, so that the number 0 equals the "0" of the
  // expected row.
  const row = (name: "single" | "double") => {
    const plans = Data[`aql_sampling_${name}`].find((plan) => plan.letter === letter);
    return limits.map((limit) => String(plans?.[limit]));
  };
  expect(row("single")).toEqual(single.split(" "));
  // Double plans such as "0 2 1" contain spaces themselves, so rows that have them are separated
  // by "|".
  expect(row("double")).toEqual(double.split(double.includes("|") ? "|" : " "));
});

test("each of two samples is as large as the single sample one letter before", () => {
  // Letter A has no letter before it and hence no size; B takes the 2 of A, and R at the end the
  // 1250 of Q.
  expect(Data.aql_sampling_double.map((plan) => plan.size).slice(0, 3)).toEqual([null, 2, 3]);
  expect(Data.aql_sampling_double.at(-1)?.size).toBe(1250);
});
