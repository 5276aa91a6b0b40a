import { onceFor } from "../values/onceFor";

/** Data keys, in a set or in a map, which doesn't change any more. */
type Fields = Pick<ReadonlySet<string>, "has" | "keys">;

/**
 * The field that stores a key: "colour-display" belongs to "colour", unless it is a field itself. A key is read once, part
 * by part: users choose the keys that they send, and thousands of long ones would hold everybody up.
 */
export function fieldOf(key: string, fields: Fields, signs = ["-"]): string {
  if (fields.has(key)) return key;
  let branch: Branch | undefined = treeOf(fields);
  let length = key.length;
  for (let start = 0; start < key.length; ) {
    const end = endOfPart(key, start);
    branch = branch.parts.get(key.slice(start, end));
    if (!branch) break;
    if (branch.isField && signs.includes(key[end])) length = end;
    start = end;
  }
  return key.slice(0, length);
}

/** Whether a key is one of the fields, or belongs to one. */
export function isIn(fields: Fields, key: string): boolean {
  return fields.has(key) || fieldOf(key, fields) !== key;
}

/** Fields by the parts of their keys: "colour", "-display". */
interface Branch {
  isField: boolean;
  parts: Map<string, Branch>;
}

const treeOf = onceFor((fields: Fields): Branch => {
  const root: Branch = { isField: false, parts: new Map() };
  for (const field of fields.keys()) {
    let branch = root;
    for (let start = 0, end = 0; start < field.length; start = end) {
      end = endOfPart(field, start);
      const part = field.slice(start, end);
      const next = branch.parts.get(part) ?? { isField: false, parts: new Map() };
      branch.parts.set(part, next);
      branch = next;
    }
    branch.isField = true;
  }
  return root;
});

/** Parts begin with the sign that separates them from the one before. */
function endOfPart(key: string, start: number): number {
  let end = start + 1;
  while (end < key.length && key[end] !== "-" && key[end] !== ".") end += 1;
  return end;
}
