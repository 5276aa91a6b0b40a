import type { Size } from "../numbers/scale";
import { addToGroup, groupBy } from "../values/groupBy";
import type { KeyMapRow } from "./KeyMapRow";

/** A file of a document, such as a photo or the layer that is drawn on it. */
interface FilePart {
  key: string;
  /** Which of its field's files it is; "src" when not given. */
  property?: string;
  fileId?: string | null;
  storeId?: string | null;
  /** Which of several contents of its field it belongs to, until the user has chosen one of them. */
  option?: number;
}

/** What a field for pictures holds. Layers and notes lie on their own picture, so none of it goes alone. */
export interface Media<File extends FilePart> {
  readonly key: string;
  readonly files: readonly File[];
  readonly notes?: unknown;
}

/** In pixels, where the template gives a field for pictures no size. */
export const usualSize: Size = { width: 380, height: 285 };

/** How the key of a drawing's notes ends. */
export const NOTES = "-notes";

/** The data keys of all notes on drawings. Elsewhere, "photo-notes" can be a field of its own. */
export function drawingNotes(keyMap: readonly KeyMapRow[]): ReadonlyMap<string, typeof NOTES> {
  const follows = (place: number, key: string) => keyMap[place + 1]?.key === key;
  const keys = keyMap.flatMap(({ key, type }, place) =>
    type === "file" && follows(place, key + NOTES) ? key + NOTES : [],
  );
  return new Map(keys.map((key) => [key, NOTES]));
}

/** The notes on drawings, and all other values. */
export function splitNotes<E extends { k: string }>(
  entries: readonly E[],
  areNotes: (key: string) => boolean,
) {
  const parts = groupBy(entries, ({ k }) => areNotes(k));
  return { notes: parts.get(true) ?? [], plain: parts.get(false) ?? [] };
}

/** Puts the files and notes of each field together. Where a field has several contents, these come one by one. */
export function joinMedia<File extends FilePart>(
  files: readonly File[],
  notes: readonly { k: string; v?: unknown }[],
): Media<File>[] {
  const filesOf = groupBy(files, ({ key }) => key);
  const notesOf = groupBy(notes, ({ k }) => k.slice(0, -NOTES.length));
  return [...new Set([...filesOf.keys(), ...notesOf.keys()])].flatMap((key) => {
    const [own = [], texts = []] = [filesOf.get(key), notesOf.get(key)];
    const length = Math.max(own.length, texts.length); // there can't be more contents
    const options = optionsIn(own, length);
    const contents = Array.from({ length }, (_, option) => ({
      key,
      files: options.get(option) ?? [],
      notes: texts[option]?.v,
    }));
    return contents.filter((media) => media.files.length || media.notes);
  });
}

/** The files that a field shows. A document's own picture counts before the template's: it came with what is drawn on it. */
export function shownFiles<File extends Pick<FilePart, "property">>(
  own: readonly File[],
  ofTemplate: readonly File[],
): File[] {
  const properties = new Set(own.map(({ property = "src" }) => property));
  return [...own, ...ofTemplate.filter(({ property = "src" }) => !properties.has(property))];
}

/** The files and entries that store media. */
export function withMedia<File extends FilePart>(media: readonly Media<File>[]) {
  const fields = [...groupBy(media, ({ key }) => key).values()];
  return {
    files: fields.flatMap((contents) =>
      contents.flatMap(({ key, files }, place) => {
        const option = contents.length > 1 ? place : undefined;
        return files.map((file) =>
          file.key === key && file.option === option ? file : { ...file, key, option },
        );
      }),
    ),
    notes: fields.flatMap((contents) =>
      contents.some(({ notes }) => notes)
        ? contents.map(({ key, notes }) => ({ k: key + NOTES, v: notes ?? null }))
        : [],
    ),
  };
}

/** The names of the files, and the notes, each by what it is. */
export function partsOf({ files, notes }: Media<FilePart>): ReadonlyMap<string, unknown> {
  const named = files.flatMap(({ property = "src", fileId, storeId }) => {
    const name = fileId || storeId;
    return name ? [[property, name] as const] : [];
  });
  return new Map<string, unknown>([...named, ...(notes ? [[NOTES, notes] as const] : [])]);
}

/** Files that don't say to which content they belong are taken in their order. */
function optionsIn<File extends FilePart>(files: readonly File[], length: number): Map<number, File[]> {
  const counts = new Map<string, number>();
  const options = new Map<number, File[]>();
  for (const file of files) {
    const { property = "src", option = -1 } = file;
    const place = counts.get(property) ?? 0;
    counts.set(property, place + 1);
    addToGroup(options, Number.isInteger(option) && option >= 0 && option < length ? option : place, file);
  }
  return options;
}
