import { NOTES } from "../../src/base/templates/fieldMedia.ts";
import { readNotes } from "../../src/base/templates/noteList.ts";
import { cellsIn } from "../../src/base/templates/storedTexts.ts";
import { applyChange } from "../../src/base/values/applyChange.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { Field } from "./Field.ts";

/** A field in three states of its document. */
export type States = readonly [own: Field, before: Field, others: Field];

/** What counts when both sides have changed a field. */
export interface FieldRules {
  /** What only others can have changed. */
  isForeign?(key: string): boolean;
  /** What follows from other values: it is still to be worked out. */
  isDerived(key: string): boolean;
  /** Whether a text is what stands in an empty field before anybody has entered something. It gives way. */
  isDefault(key: string, text: string): boolean;
  /** Whether a field that both have changed to something else stays as the others have it. */
  isSettled?(...states: States): boolean;
}

/**
 * What only one side has changed is taken. What both have added to one field stands there together. Nothing where both have
 * changed it to something else, and nobody has decided between them.
 */
export function joinField(states: States, rules: FieldRules): Field | undefined {
  const [own, before, others] = states;
  const { key } = own;
  if (others.text === before.text) {
    // Whoever chooses an item anew gets its present name.
    const isRenamed = others.whole !== before.whole;
    return isRenamed && own.whole === before.whole ? others : own;
  }
  if (own.text === before.text || rules.isForeign?.(key)) {
    // What is settled doesn't become a choice again.
    const isSettled = before.isOpen && !own.isOpen && others.isOpen;
    return isSettled || (own.text && rules.isDerived(key)) ? own : others;
  }
  if (own.text === others.text || rules.isDerived(key)) return own;
  if (!before.entered) {
    if (rules.isDefault(key, own.text)) return others;
    if (rules.isDefault(key, others.text) || (others.isFilledIn && !own.isFilledIn)) return own;
  }
  const joined = joinChoices(states) ?? joinNotes(states) ?? joinCells(states);
  return joined ?? (rules.isSettled?.(...states) ? others : undefined);
}

/** Of several choices in one field, those that either side has added, without those that either has taken away. */
function joinChoices([own, before, others]: States): Field | undefined {
  const [mine, old, theirs] = [own.choices, before.choices, others.choices];
  if (!mine || !theirs) return undefined;
  const left = [...theirs].filter(([value]) => mine.has(value) || !old?.has(value));
  const added = [...mine].filter(([value]) => !old?.has(value) && !theirs.has(value));
  return others.with(
    [...left, ...added].flatMap(([, item], place) =>
      item.map(({ k, v }) => ({ k: `${own.key}.${place}${k.slice(k.indexOf("._", own.key.length))}`, v })),
    ),
  );
}

/** What both have pinned to one picture. On different ones, the notes of one would say something of the other. */
function joinNotes(states: States): Field | undefined {
  const [own, before, others] = states;
  if (!own.notes.length && !others.notes.length) return undefined;
  const [picture, ...pictures] = states.map(({ fileIds }) => fileIds.filter((id) => id.startsWith("src:")));
  if (!pictures.every((other) => isSameData(picture, other))) return undefined;
  const hasDrawn = !isSameData(own.fileIds, before.fileIds);
  if (hasDrawn && !isSameData(others.fileIds, before.fileIds)) return undefined; // both have drawn on it
  // The others' come first, and keep their numbers.
  const texts = states.map(({ notes }) => notes.map((note) => JSON.stringify(note)));
  const notes = readNotes(
    (applyChange(texts[0], texts[1], texts[2]) as string[]).map((text) => JSON.parse(text)),
  );
  return (hasDrawn ? own : others).with([{ k: own.key + NOTES, v: JSON.stringify(notes) }]);
}

/** What both have entered in a free-form table: each text under the headers that it was entered for. */
function joinCells(states: States): Field | undefined {
  const tables = states.map(({ text }) => cellsIn(text));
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
  const [, , others] = states;
  return others.with([{ k: others.key, v: JSON.stringify(joined) }]);
}
