import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { NOTES } from "../../src/base/templates/fieldMedia.ts";
import { readNotes } from "../../src/base/templates/noteList.ts";
import { cellsIn } from "../../src/base/templates/storedTexts.ts";
import { applyChange } from "../../src/base/values/applyChange.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { FieldTexts } from "./FieldTexts.ts";
import type { Side } from "./joinRows.ts";

export type Sides = readonly [own: FieldTexts, before: FieldTexts, others: FieldTexts];

/** What counts when both sides have changed a field. */
export interface FieldRules {
  /** What only others can have changed. */
  isForeign?(key: string): boolean;
  /** What follows from other values: it is still to be worked out. */
  isDerived(key: string): boolean;
  /** Whether a text is what stands in an empty field before anybody has entered something. It gives way. */
  isDefault(key: string, text: string): boolean;
  /** Whether a field that both have changed to something else stays as the others have it. */
  isSettled?(
    key: string,
    texts: Record<"own" | "before" | "others", string>,
    /** Nobody has entered the own one. */
    isFilledIn: boolean,
  ): boolean;
}

/** What has become of a field. */
export interface JoinedField {
  /** Whose state of it stands. */
  side: Side;
  /** What it holds instead, made of both. */
  values?: DataEntry[];
  /** Both have changed it to something else, and nobody has decided between them. */
  isContested?: boolean;
}

const OWN: JoinedField = { side: "own" };
const OTHERS: JoinedField = { side: "others" };

/** What only one side has changed is taken. What both have added to one field stands there together. */
export function joinField(field: string, sides: Sides, rules: FieldRules): JoinedField {
  const [ours, former, others] = sides;
  const [own, before, theirs] = sides.map((side) => side.textOf(field));
  const isDerived = () => rules.isDerived(field);
  if (theirs === before) {
    // Whoever chooses an item anew gets its present name.
    const isRenamed = others.wholeOf(field) !== former.wholeOf(field);
    return isRenamed && ours.wholeOf(field) === former.wholeOf(field) ? OTHERS : OWN;
  }
  if (own === before || rules.isForeign?.(field)) {
    // What is settled doesn't become a choice again.
    const isSettled = former.isOpen(field) && !ours.isOpen(field) && others.isOpen(field);
    return isSettled || (own && isDerived()) ? OWN : OTHERS;
  }
  if (own === theirs || isDerived()) return OWN;
  if (!before && rules.isDefault(field, own)) return OTHERS;
  if (!before && rules.isDefault(field, theirs)) return OWN;
  const isFilledIn = !before && ours.isFilledIn(field);
  if (!before && !isFilledIn && others.isFilledIn(field)) return OWN;
  const values = joinChoices(field, sides) ?? joinNotes(field, sides) ?? joinCells(field, sides);
  if (values) {
    const hasDrawn = !isSameData(ours.filesOf(field), former.filesOf(field));
    return { side: hasDrawn ? "own" : "others", values };
  }
  return rules.isSettled?.(field, { own, before, others: theirs }, isFilledIn)
    ? OTHERS
    : { ...OWN, isContested: true };
}

/** Of several choices in one field, those that either side has added, without those that either has taken away. */
function joinChoices(field: string, sides: Sides): DataEntry[] | undefined {
  const [mine, old = new Map(), theirs] = sides.map((side) => side.choicesOf(field));
  if (!mine || !theirs) return undefined;
  const left = [...theirs].filter(([value]) => mine.has(value) || !old.has(value));
  const added = [...mine].filter(([value]) => !old.has(value) && !theirs.has(value));
  return [...left, ...added].flatMap(([, item], place) =>
    item.map(({ k, v }) => ({ k: `${field}.${place}${k.slice(k.indexOf("._", field.length))}`, v })),
  );
}

/** What both have pinned to one picture. On different ones, the notes of one would say something of the other. */
function joinNotes(field: string, sides: Sides): DataEntry[] | undefined {
  const [mine, old, theirs] = sides.map((side) => side.notesOn(field));
  if (!mine.length && !theirs.length) return undefined;
  const [own, former, others] = sides.map((side) => side.filesOf(field));
  const [picture, ...pictures] = [own, former, others].map((files) =>
    files.filter((file) => file.startsWith("src:")),
  );
  if (!pictures.every((other) => isSameData(picture, other))) return undefined;
  if (!isSameData(own, former) && !isSameData(others, former)) return undefined; // both have drawn on it
  // The others' come first, and keep their numbers.
  const texts = [mine, old, theirs].map((notes) => notes.map((note) => JSON.stringify(note)));
  const notes = readNotes(
    (applyChange(texts[0], texts[1], texts[2]) as string[]).map((text) => JSON.parse(text)),
  );
  return [{ k: field + NOTES, v: JSON.stringify(notes) }];
}

/** What both have entered in a free-form table: each text under the headers that it was entered for. */
function joinCells(field: string, sides: Sides): DataEntry[] | undefined {
  const tables = sides.map((side) => cellsIn(side.textOf(field)));
  const [mine, , theirs] = tables;
  if (!mine.length || !theirs.length) return undefined;
  const cellOf = (rows: string[][], row: number, column: number) => rows[row]?.[column] ?? "";
  const width = Math.max(...[...mine, ...theirs].map((cells) => cells.length));
  const joined = Array.from({ length: Math.max(mine.length, theirs.length) }, () => Array<string>(width));
  for (const [row, cells] of joined.entries())
    for (let column = 0; column < width; column += 1) {
      const [own, before, present] = tables.map((rows) => cellOf(rows, row, column));
      const isOwn = own !== before && own !== present;
      const isElsewhere =
        (column > 0 && cellOf(mine, row, 0) !== cellOf(theirs, row, 0)) ||
        (row > 0 && cellOf(mine, 0, column) !== cellOf(theirs, 0, column));
      if (isOwn && (present !== before || isElsewhere)) return undefined;
      cells[column] = isOwn ? own : present;
    }
  return [{ k: field, v: JSON.stringify(joined) }];
}
