/*
 * Orders seven pieces of work for three users at once and checks in which order they end and how
 * many run together.
 */
import { expect, test } from "vitest";
import { FairTurns } from "./FairTurns.ts";

test("users take turns, whoever has ordered more, and none has more at a time than allowed", async () => {
  const turns = new FairTurns(2, 1);
  const done: string[] = [];
  let [running, most] = [0, 0];
  const order = (name: string) =>
    turns.take(async () => {
      most = Math.max(most, ++running);
      await new Promise(setImmediate);
      done.push(name);
      running -= 1;
      // Work that fails must give its turn back too, or a3 and a4 would never start.
      if (name === "a2") throw new Error("It fails");
    }, name[0]);
  await Promise.allSettled(["a1", "a2", "a3", "a4", "b1", "b2", "c1"].map(order));
  expect(done).toEqual(["a1", "b1", "a2", "b2", "c1", "a3", "a4"]);
  expect(most).toBe(2);
});
