/** How long texts may be that the server takes, in characters: names, ids and patterns, and what people write in paragraphs. */
export const LONGEST_TEXT = 2000;
export const LONGEST_PROSE = 100_000;
