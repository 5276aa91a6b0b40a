/*
 * Checks how two people's changes to one list are joined. `tree` turns the short texts of a case
 * into items, `join` hands the three lists to `joinLists`, and `textOf` writes the result back for
 * comparison. The first table runs with "mine" preferred, the second with either side in turn.
 */
import { expect, test } from "vitest";
import type { StoredItem } from "../../base/templates/StoredItem";
import { joinLists } from "./joinLists";

/** Items by their texts, which are their ids too: "A(B C) D" has two at the top, and two below the first. */
function tree(text: string): StoredItem[] {
  const items: StoredItem[] = [];
  // The last entry is the list being filled. "(" adds the `items` of the item written last, so it
  // must follow an item: otherwise what it encloses lands in a list that nothing holds.
  const levels = [items];
  for (const [token] of text.matchAll(/[^ ()]+|[()]/g)) {
    if (token === "(") levels.push(levels.at(-1)?.at(-1)?.items ?? []);
    else if (token === ")") levels.pop();
    else {
      const [id, t = id] = token.split("=");
      levels.at(-1)?.push({ id, t, items: [] });
    }
  }
  return items;
}

function textOf(items: readonly StoredItem[]): string {
  return items
    .map(
      ({ id, t, items = [] }) => (t === id ? id : `${id}=${t}`) + (items.length ? `(${textOf(items)})` : ""),
    )
    .join(" ");
}

test.each([
  ["different items", "A B C", "A=1 B C", "A B=2 C", "A=1 B=2 C"],
  ["additions", "A B", "A X B", "A B Y", "A X B Y"],
  ["additions below the same item", "A(B)", "A(B X)", "A(B Y)", "A(B X Y)"],
  ["a removal and an edit elsewhere", "A B C", "B C", "A B C=3", "B C=3"],
  ["a move and an edit of the same item", "A(C) B", "A B(C)", "A(C=3) B", "A B(C=3)"],
  ["a removed branch out of which an item was moved", "A(B C) D", "D", "A(C) D(B)", undefined],
  ["the same change", "A B", "A=1 B", "A=1 B", "A=1 B"],
  ["orders", "A B C", "C A B", "A B C D", "C A B D"],
])("both people's changes are in the list: %s", (_, before, mine, theirs, expected) => {
  const joined = join(before, mine, theirs);
  if (expected === undefined) return expect(joined.contested).not.toEqual([]);
  expect([joined.text, joined.contested]).toEqual([expected, []]);
});

function join(before: string, mine: string, theirs: string, preferred: "mine" | "theirs" = "mine") {
  const [old, own, other] = [before, mine, theirs].map((text) => ({ items: tree(text) }));
  // Each id stands once in a text. With "A A" `joinLists` would return undefined, and this line
  // would throw.
  const { content, contested } = joinLists(old, own, other, preferred)!;
  return { text: textOf(content.items), contested };
}

// Where both short texts are equal, the pair names the parents too: C moved below A and below B
// reads "A / C" and "B / C". In the last row A and B go below each other without a contest; the
// loop is cut at A, which returns to the top for either preference.
test.each([
  ["A B", "A=1 B", "A=2 B C", "A=1 B C", "A=2 B C", [["1", "2"]]],
  ["A(B) C", "C", "A(B X) C", "C", "A(B X) C", [["removed", "A"]]],
  ["A(B) C", "A(B=1) C", "C", "A(B=1) C", "C", [["A", "removed"]]],
  ["A B C", "A(C) B", "A B(C)", "A(C) B", "A B(C)", [["A / C", "B / C"]]],
  ["A B C", "X(A B) C", "A C", "X(A B) C", "X(A) C", [["B", "removed"]]],
  ["A B", "A(B)", "B(A)", "A(B)", "A(B)", []],
])("from %s to %s and %s, the later one chooses", (before, mine, theirs, ifMine, ifTheirs, contested) => {
  const results = (["mine", "theirs"] as const).map((preferred) => join(before, mine, theirs, preferred));
  expect(results.map(({ text }) => text)).toEqual([ifMine, ifTheirs]);
  expect(results[0].contested).toEqual(contested.map(([mine, theirs]) => ({ mine, theirs })));
});
