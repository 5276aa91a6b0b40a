/*
 * Checks how a draft is kept, found again and let go of, reading it back through fresh copies from
 * Draft.of.
 */
import { expect, test } from "vitest";
import { Draft } from "./Draft";

const place = { tenantId: "own", userId: "me", channelId: "c" };

test("a draft comes back with what it was sent as, but only for its author, company and channel", async () => {
  const draft = Draft.of(place);
  const send = async (text: string) => {
    await draft.keep(text);
    await draft.noteAttempt();
  };
  await send("The price is 4,50");
  // Copied now, as the next send changes the draft itself. sentAt grows by at least 1, even within
  // one millisecond.
  const { copyId, sentAt } = draft;
  await send("The price is 4,60");
  expect(Draft.of(place)).toMatchObject({ body: "The price is 4,60", copyId });
  expect(Draft.of(place).sentAt).toBeGreaterThan(sentAt);
  const others = Object.keys(place).map((name) => Draft.of({ ...place, [name]: "other" }).body);
  expect(others).toEqual(["", "", ""]);
  await Draft.of(place).forget();
  expect(Draft.of(place).body).toBe("");
});

test("a text that was begun while another was sent stays", async () => {
  const sent = Draft.of(place);
  await sent.keep("First");
  // Replaces the stored text, so sent.forget finds another body there and empties only itself.
  await Draft.of(place).keep("Second");
  await sent.forget();
  expect([sent.body, Draft.of(place).body]).toEqual(["", "Second"]);
  await sent.keep("First\nThird");
  // "First" has 5 characters and the rest starts at 6, so the line break goes too.
  await sent.forget("First");
  expect([sent.body, Draft.of(place).body]).toEqual(["Third", "Third"]);
});
