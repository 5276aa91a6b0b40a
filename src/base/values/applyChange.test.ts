/*
 * Exercises three-way merges of a stored value, the value a user began with and the one that user
 * made of it. Plain values and lists go straight to `applyChange`; for records, `changesBetween`
 * notes the former values of changed members, and `applyChanges` redoes just those on the stored
 * record. Where an earlier attempt got no answer, `changedSince` or `recordSince` first works out
 * a former state that fits whether or not the attempt was stored.
 */
import { expect, test } from "vitest";
import { applyChange, applyChanges, changedSince, changesBetween, recordSince } from "./applyChange";

const row = (id: string, text = "") => ({ id, text });

// After the name come the stored, former, own and expected values. In the second case `b` is gone
// from the stored list and stays gone, though the user still has it; `d` lands behind `a`, the
// nearest remaining entry before it, and so ahead of the colleague's `c`.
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
  // No member is called `id`, but a name ending in `Id` identifies an entry too. Both versions
  // therefore count as one entry and merge member by member.
  const entry = { statusId: "1", isLast: false, index: 1 };
  const theirs = { ...entry, isLast: true };
  expect(applyChange([theirs], [entry], [{ ...entry, index: 0 }])).toEqual([{ ...theirs, index: 0 }]);
});

test("of two changed filters, the last one counts as a whole", () => {
  // Merged by members, `k` would come from one person and `v` from the other: size 2, which
  // neither of them wrote.
  const filter = (k: string, v: string) => ({ restrictor: { segments: [{ data: [{ k, v }] }] } });
  const [before, theirs, mine] = [filter("lot", "1"), filter("lot", "2"), filter("size", "1")];
  expect(applyChanges(theirs, mine, changesBetween(before, mine))).toEqual(mine);
});

test.each([
  ["both add a line", "Agenda:\n- theirs", "Agenda:", "Agenda:\n- mine", "Agenda:\n- mine\n- theirs"],
  ["both write the first text", "theirs", null, "mine", "mine\ntheirs"],
  ["both change one line", "At 5\n\nBye\n", "At 4\n\nBye\n", "At 6\n\nBye\n", "At 6\nAt 5\n\nBye\n"],
  ["one empties it", "a\ntheirs", "a", "", "theirs"],
  ["only one writes", "a\n\nb", "a\n\nb", "b\n\n\na", "b\n\n\na"],
])(
  "of a text that two people write on, every new line stays: %s",
  (_case, stored, before, mine, expected) => {
    // Lines merge as list entries, numbered among equal ones. The two empty lines of "At
    // 4\n\nBye\n" thus stay distinct; as duplicates they would make the whole text be replaced.
    const changed = applyChanges({ description: stored }, { description: mine }, { description: before });
    expect(changed.description).toBe(expected);
  },
);

test("a line that was sent without an answer, and corrected since, isn't a colleague's", () => {
  const [before, sent, after] = ["a", "a\nfirst", "a\nsecond"].map((description) => ({ description }));
  // The former text becomes "a\nfirst", so "first" counts as the user's own removed line, whether
  // the stored text has it or not.
  const changedFrom = changesBetween(recordSince(before, [sent], after), after);
  for (const stored of [before, sent]) expect(applyChanges(stored, after, changedFrom)).toEqual(after);
});

test("a record gets the changes and nothing else, also when a value was taken away", () => {
  const before = { name: "Old", note: "n", roles: ["a"] };
  const sent = { name: "Old", roles: ["a", "b"], title: "T" };
  const changedFrom = changesBetween(before, sent);
  expect(changedFrom).toEqual({ note: "n", roles: ["a"], title: null });
  const stored = { name: "New", note: "n", roles: ["c"], photo: 1 };
  // `a` stays out because the stored list has lost it. `b` comes first, since no remaining entry
  // precedes it. `toEqual` takes an undefined `note` for a missing one.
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
  // For a wanted "ab", the former order must be "ba": measured from the original "ab", nothing
  // would have moved, and a stored "ba" would stay.
  expect(applyChange([...present], changedSince(["a", "b"], [["b", "a"]], after), after)).toEqual(after);
});
