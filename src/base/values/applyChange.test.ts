import { expect, test } from "vitest";
import { applyChange, applyChanges, changedSince, changesBetween } from "./applyChange";

const row = (id: string, text = "") => ({ id, text });

test.each([
  ["a single value is replaced", "b", "a", "c", "c"],
  ["one ticks, one unticks", ["a", "c"], ["a", "b"], ["a", "b", "d"], ["a", "d", "c"]],
  ["both add the same", ["a", "b"], ["a"], ["a", "b"], ["a", "b"]],
  ["both remove the same", ["a"], ["a", "b"], ["a"], ["a"]],
  [
    "a new order keeps what was added and removed",
    ["a", "b", "d"],
    ["a", "b", "c"],
    ["c", "b", "a"],
    ["b", "a", "d"],
  ],
  [
    "both move entries",
    ["b", "c", "d", "a"],
    ["a", "b", "c", "d"],
    ["d", "a", "b", "c"],
    ["d", "b", "c", "a"],
  ],
  ["an emptied list keeps what others added", ["a", "b"], ["a"], [], ["b"]],
  ["both are the first to add something", ["a"], null, ["b"], ["b", "a"]],
  ["so are they in an object", { hides: ["a"] }, null, { hides: ["b"] }, { hides: ["b", "a"] }],
  ["a list with equal entries is replaced", ["a"], ["a", "a"], ["a", "a", "a"], ["a", "a", "a"]],
  [
    "objects are known by their ids",
    [row("1", "theirs"), row("2"), row("3")],
    [row("1"), row("2")],
    [row("1"), row("2", "mine"), row("4")],
    [row("1", "theirs"), row("2", "mine"), row("4"), row("3")],
  ],
  [
    "those without one by what they were before",
    [{ for: "factory", hides: ["cost"], open: false }, { for: "customer" }],
    [{ for: "factory", open: false }, { for: "customer" }],
    [{ for: "factory", open: true }, { for: "customer" }, { for: "laboratory" }],
    [{ for: "factory", hides: ["cost"], open: true }, { for: "customer" }, { for: "laboratory" }],
  ],
  [
    "but not where one made way for two",
    [{ for: "factory", open: true }],
    [{ for: "factory" }],
    [{ for: "laboratory" }, { for: "customer" }],
    [{ for: "laboratory" }, { for: "customer" }],
  ],
  [
    "of an object, each changes other members",
    { columns: ["a", "b"], open: false },
    { columns: ["a"], open: false },
    { columns: ["a"], open: true },
    { columns: ["a", "b"], open: true },
  ],
])("%s", (_case, present, before, after, expected) => {
  expect(applyChange(present, before, after)).toEqual(expected);
});

test("two people can change different fields of one entry of a list", () => {
  const entry = { statusId: "1", isLast: false, index: 1 };
  const theirs = { ...entry, isLast: true };
  expect(applyChange([theirs], [entry], [{ ...entry, index: 0 }])).toEqual([{ ...theirs, index: 0 }]);
});

test("of two changed filters, the last one counts as a whole", () => {
  const filter = (k: string, v: string) => ({ restrictor: { segments: [{ data: [{ k, v }] }] } });
  const [before, theirs, mine] = [filter("lot", "1"), filter("lot", "2"), filter("size", "1")];
  expect(applyChanges(theirs, mine, changesBetween(before, mine))).toEqual(mine);
});

test("a record gets the changes and nothing else, also when a value was taken away", () => {
  const before = { name: "Old", note: "n", roles: ["a"] };
  const sent = { name: "Old", roles: ["a", "b"], title: "T" };
  const changedFrom = changesBetween(before, sent);
  expect(changedFrom).toEqual({ note: "n", roles: ["a"], title: null });
  const stored = { name: "New", note: "n", roles: ["c"], photo: 1 };
  const expected = { name: "New", note: undefined, roles: ["b", "c"], title: "T", photo: 1 };
  expect(applyChanges(stored, sent, changedFrom)).toEqual(expected);
});

test.each([
  ["ba", "ab"],
  ["ab", "ab"],
  ["ab", "ba"],
  ["ba", "ba"],
])("of an order that was sent without an answer, the server has %s, and gets %s", (present, wanted) => {
  const after = [...wanted];
  expect(applyChange([...present], changedSince(["a", "b"], [["b", "a"]], after), after)).toEqual(after);
});
