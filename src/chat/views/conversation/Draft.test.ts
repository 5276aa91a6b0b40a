import { expect, test } from "vitest";
import { Draft } from "./Draft";

const place = { tenantId: "own", userId: "me", channelId: "c" };

test("a draft comes back with what it was sent as, but only for its author, company and channel", async () => {
  await Draft.of(place).keep("The price is 4,50", "copy");
  expect([Draft.of(place).body, Draft.of(place).copyId]).toEqual(["The price is 4,50", "copy"]);
  const others = Object.keys(place).map((name) => Draft.of({ ...place, [name]: "other" }).body);
  expect(others).toEqual(["", "", ""]);
  await Draft.of(place).forget();
  expect(Draft.of(place).body).toBe("");
});

test("a text that was begun while another was sent stays", async () => {
  const sent = Draft.of(place);
  await sent.keep("First");
  await Draft.of(place).keep("Second");
  await sent.forget();
  expect([sent.body, Draft.of(place).body]).toEqual(["", "Second"]);
});
