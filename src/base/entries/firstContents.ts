import type { DataEntry } from "./DataEntry";

interface FilePlace {
  readonly key: string;
  readonly property?: string;
  readonly option?: number;
}

/** The values that count. Where a field has several, until somebody has chosen one, that is the first. */
export function firstValues<Entry extends Pick<DataEntry, "k">>(data: readonly Entry[]): Entry[] {
  const seen = new Set<string>();
  return data.filter(({ k }) => !seen.has(k) && seen.add(k));
}

/** The same for files, such as a picture and what is drawn on it. */
export function firstFiles<File extends FilePlace>(files: readonly File[]): File[] {
  const seen = new Set<string>();
  return files.filter(({ key, property = "src", option }) => {
    const place = `${property} ${key}`;
    return !option && !seen.has(place) && seen.add(place);
  });
}

export function firstContents<Content extends { data: DataEntry[]; files: FilePlace[] }>(
  content: Content,
): Content {
  return { ...content, data: firstValues(content.data), files: firstFiles(content.files) };
}

/** The values that count, by their data keys. */
export function firstByKey(data: readonly DataEntry[]): Map<string, unknown> {
  return new Map(firstValues(data).map(({ k, v }) => [k, v]));
}
