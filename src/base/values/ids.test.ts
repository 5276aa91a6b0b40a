/*
 * Checks the formats of generated ids, the text hash and the reading of dates from server ids. A
 * manual clock is set before each test and taken back after it, because the ids are made from the
 * shared clock.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../dates/clock";
import { autoId, hash, idToDate, isMongoObjectId, nanoId, simpleId } from "./ids";

beforeEach(() => setClock(new ManualClock()));
afterEach(() => setClock());

test("ids drawn at the same moment differ in their time", () => {
  // Each call takes at least the last time plus one, so the first parts differ even when the clock
  // stands still.
  const times = Array.from({ length: 1000 }, () => autoId().split("-")[0]);
  expect(new Set(times).size).toBe(1000);
  expect(autoId(true)).toMatch(/^_[0-9a-z]{8}-[0-9a-z]{9}$/);
});

test("ids for people are easy to read", () => {
  expect(simpleId()).toMatch(/^[0-9A-Z]{8}$/);
  expect(nanoId()).toMatch(/^[ACDEFGHJKMNPRTUVWXY345679]{12}$/);
});

test.each([
  ["abc", "17862"],
  ["", "0"],
  ["vexo is a long text", "-1592e92a"],
])("the hash of %j is %s", (text, expected) => {
  expect(hash(text)).toBe(expected);
});

test("only ids of the server tell their time", () => {
  // The first eight digits are seconds in hexadecimal: 5e0be100 is 1577836800, the start of 2020
  // in UTC.
  const id = "5e0be100000000000000000F";
  expect(isMongoObjectId(id)).toBe(true);
  expect(idToDate("0".repeat(24))).toEqual(new Date(0));
  expect(idToDate(id, "d M Y")).toBe("01 Jan 2020");
  for (const other of [id.slice(1), `${id}0`, autoId(), 12, null]) expect(idToDate(other)).toBeNull();
});
