/** How long texts may be that the server takes, in characters: names, ids and patterns, and what people write in paragraphs. */
export const LONGEST_TEXT = 2000;
export const LONGEST_PROSE = 100_000;

/** A document's title is made of its values, which can be any length. */
export function cutTitle(title: string): string {
  return title.slice(0, LONGEST_TEXT);
}
