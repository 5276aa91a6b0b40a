import { clamp } from "../numbers/clamp";
import type { Size } from "../numbers/scale";

/** A text that is pinned to a picture. Places are shares of the picture, sizes pixels. */
export interface DrawingNote {
  title: number;
  value: string;
  x: number;
  y: number;
  h: number;
  w: number;
}

/** In pixels, across. */
export const PIN = 24;

/** Notes as a document stores them. What is none is left out, and each gets a number of its own. */
export function readNotes(given: unknown): readonly DrawingNote[] {
  if (!Array.isArray(given)) return [];
  const taken = new Set<number>();
  const notes = given.filter((note) => typeof note === "object" && note !== null).map(readNote);
  let next = nextTitle(notes);
  return notes.map((note) => {
    const isFree = note.title > 0 && !taken.has(note.title);
    const title = isFree ? note.title : next++;
    taken.add(title);
    return { ...note, title };
  });
}

/** What the notes say, each after the number of its pin. */
export function textOfNotes(notes: readonly DrawingNote[]): string {
  const written = notes.filter(({ value }) => value);
  return written.map(({ title, value }) => `${title}. ${value}`).join("\n");
}

/** A new note without a text, its pin in the middle of a point of the picture, which is shown in this size. */
export function noteAt(
  { x, y }: { x: number; y: number },
  { width, height }: Size,
  notes: readonly DrawingNote[],
): DrawingNote {
  const half = PIN / 2;
  return {
    title: nextTitle(notes),
    value: "",
    x: share(x > half ? x - half : x, width),
    y: share(y > half ? y - half : y, height),
    h: 0,
    w: 0,
  };
}

/** The notes of a picture that was turned a quarter to the left. */
export function turnNotes(notes: readonly DrawingNote[]): readonly DrawingNote[] {
  return notes.map((note) => ({ ...note, x: note.y, y: share(1 - note.x, 1) }));
}

/** A place on a side of this length, as a share of it with three decimals. */
export function share(place: number, length: number): number {
  return Math.round((1000 * clamp(place, 0, length)) / length) / 1000;
}

/** Numbers grow: a freed one comes again only if it was the highest. */
function nextTitle(notes: readonly DrawingNote[]): number {
  return notes.reduce((highest, { title }) => Math.max(highest, title), 0) + 1;
}

function readNote(given: Record<string, unknown>): DrawingNote {
  const number = (name: string) => {
    const value = Number(given[name]);
    return Number.isFinite(value) ? value : 0;
  };
  return {
    title: Math.trunc(number("title")),
    value: String(given.value ?? ""),
    x: share(number("x"), 1),
    y: share(number("y"), 1),
    h: number("h"),
    w: number("w"),
  };
}
