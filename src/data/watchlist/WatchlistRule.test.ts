/*
 * Checks that a rule's restrictor goes through the key map of its template: keys turn into names
 * on loading and back into keys in the stored form.
 */
import { expect, test } from "vitest";
import { loaded } from "../../base/records/records";
import { Templates } from "../templates/Templates";
import { WatchlistRule } from "./WatchlistRule";

test("the user writes and reads the names of fields, the server gets their keys", () => {
  Templates.loadData([{ id: "1", templateId: "t", keyMap: [{ key: "a1", name: "Weight" }] }]);
  const restrictor = { segments: [{ data: [{ k: "a1", symbol: ">", v: 5 }] }] };
  const rule = loaded(WatchlistRule, { watchlistRuleId: "1", templateId: "t", restrictor });
  expect(rule.restrictor).toBe("Weight>5");
  expect(rule.toStored().restrictor).toMatchObject(restrictor);
  // No template "x" was loaded, so there is no key map and a1 stays.
  expect(loaded(WatchlistRule, { templateId: "x", restrictor }).restrictor).toBe("a1>5");
  rule.set({ restrictor: "Height>5" });
  expect(rule.errors).toEqual({ restrictor: "Invalid filter: Height>5" });
});
