/*
 * Checks how notes on a picture are numbered, placed, turned and read back, comparing them with
 * expected values.
 */
import { expect, test } from "vitest";
import { noteAt, readNotes, turnNotes } from "./noteList";

const note = (title: number, x = 0, y = 0) => ({ title, value: "crack", x, y, h: 20, w: 100 });
const picture = { width: 400, height: 200 };

test("a new note has its pin in the middle of the point, and a number that no other has had", () => {
  // Half the pin comes off x: (100 - 12) / 400 = 0.22. At y = 5 that would leave the picture, so 5
  // / 200 = 0.025 stays.
  expect(noteAt({ x: 100, y: 5 }, picture, [])).toMatchObject({ title: 1, x: 0.22, y: 0.025 });
  expect(noteAt({ x: 0, y: 0 }, picture, [note(1), note(3)]).title).toBe(4);
  expect(noteAt({ x: 0, y: 0 }, picture, [note(1), note(2)]).title).toBe(3);
});

test("notes turn with their picture", () => {
  expect(turnNotes([note(1, 0.2, 0.1)])).toEqual([note(1, 0.1, 0.8)]);
});

test("stored notes that are damaged stay readable", () => {
  expect(readNotes("[]")).toEqual([]);
  // The second 2 is taken and "x" reads as 0, so both get new numbers.
  const given = [null, note(2, 0.5, 7), { title: 2, value: 5 }, { title: "x", x: "y" }, 3];
  expect(readNotes(given)).toEqual([
    note(2, 0.5, 1),
    { title: 3, value: "5", x: 0, y: 0, h: 0, w: 0 },
    { title: 4, value: "", x: 0, y: 0, h: 0, w: 0 },
  ]);
});
