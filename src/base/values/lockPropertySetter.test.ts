/*
 * Locks properties of small hand-made objects, then checks what the property holds and which
 * values got through to the setter it had before.
 */
import { expect, test, vi } from "vitest";
import { lockPropertySetter } from "./lockPropertySetter";

test("a locked property takes only the value it is locked to", () => {
  const field = {
    readOnly: false,
    heard: vi.fn(),
    setReadOnly(value: boolean) {
      this.readOnly = value;
      this.heard(value);
    },
  };
  lockPropertySetter(field, "readOnly", true);
  field.setReadOnly(false);
  field.setReadOnly(true);
  expect(field.readOnly).toBe(true);
  // Locking itself makes the first call and setReadOnly(true) the second; setReadOnly(false) is
  // dropped before it reaches the original setter.
  expect(field.heard.mock.calls).toEqual([[true], [true]]);
});

test("without a setter, or with one that fails, the property is set directly", () => {
  const plain = { hidden: false };
  lockPropertySetter(plain, "hidden", true);
  expect(plain.hidden).toBe(true);

  const early = {
    hidden: false,
    setHidden() {
      throw new Error("not drawn yet");
    },
  };
  lockPropertySetter(early, "hidden", true);
  expect(early.hidden).toBe(true);
});
