/*
 * Changes an observable id under a LinkedRecord and answers the resulting reads by hand, so that
 * the test sets the order in which they come back.
 */
import { observable } from "mobx";
import { expect, test, vi } from "vitest";
import { text } from "./fields";
import { LinkedRecord } from "./LinkedRecord";
import { readRecord } from "./readRecord";
import { record } from "./record";
import type { Storage } from "./Storage";

class Settings extends record({ templateId: text() }, { id: "templateId" }) {}

test("a linked record follows its id; an answer that comes too late is dropped", async () => {
  const answers: Record<string, () => void> = {};
  const storage = {
    read: ({ id = "" }) =>
      new Promise((resolve) => {
        // Each read stays open until the test calls the function kept under its id.
        answers[id] = () => resolve({ data: id === "gone" ? [] : [{ templateId: id }] });
      }),
  } as unknown as Storage<Settings>;
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  const origin = observable({ id: undefined as string | undefined });
  const linked = new LinkedRecord(
    () => origin.id,
    (id) => readRecord(Settings, storage, { id }),
  );
  const settled = () => new Promise((resolve) => setTimeout(resolve));

  origin.id = "a";
  origin.id = "b";
  answers.b();
  // The answer for "a" comes last, but by then the id is "b", so it must not replace the record.
  answers.a();
  await settled();
  expect(linked.record?.templateId).toBe("b");
  origin.id = "gone";
  answers.gone();
  await settled();
  // Empty data makes the read fail. The record was already reset when the id changed, and the
  // failure ends up in the console.
  expect([linked.record, errors.mock.calls]).toEqual([undefined, [["There is no Settings gone"]]]);
});
