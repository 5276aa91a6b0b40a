/*
 * Runs a table of items and storage flags through `itemDetails` and compares the entries it yields
 * with those expected.
 */
import { expect, test } from "vitest";
import { itemDetails, type OfferedItem } from "./listOffers";

/**
 * Blank strings and null must drop out, while 0 stays and " 007 " becomes the string "007".
 */
const custom = {
  city: "Da Nang",
  zip: "",
  note: "  ",
  since: "2026-03-01",
  rate: 0,
  code: " 007 ",
  old: null,
};

// A filter value needs no flag; the text 12 turns into "12", but the filter 5 stays a number.
test.each<[OfferedItem, stored: { text?: boolean; customFields?: boolean }, details: object]>([
  [{ t: "Red" }, {}, {}],
  [{ t: "Red" }, { text: true }, { "-display": "Red" }],
  [{ t: "Rot", ot: "Red" }, { text: true }, { "-display": "Red" }],
  [{ t: 12, f: 5 }, { text: true }, { "-display": "12", "-filter": 5 }],
  [{ f: "" }, { text: true, customFields: true }, {}],
  [{ t: "Red", f: "warm", cf: custom }, {}, { "-filter": "warm" }],
  [
    { t: "Red", cf: custom },
    { customFields: true },
    { "-city": "Da Nang", "-since": "2026-03-01", "-rate": 0, "-code": "007" },
  ],
])(
  "beside the value of %j, with %j, documents store %j",
  (item, { text = false, customFields = false }, details) => {
    // As a plain object, the details compare regardless of their order.
    expect(Object.fromEntries(itemDetails(item, { text, customFields }))).toEqual(details);
  },
);
