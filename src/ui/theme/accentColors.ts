import { type AccentName, accents } from "./accents";

/** In the order in which people pick them. */
export const accentNames: readonly AccentName[] = [
  ...(["lime", "lightGreen", "cyan", "lightBlue", "blue", "indigo", "green", "teal", "deepPurple"] as const),
  ...(["purple", "blueGrey", "grey", "amber", "orange", "deepOrange", "red", "pink", "default"] as const),
];

/** The theme's colours to choose from, as six hexadecimal digits each. */
export const accentColors: readonly string[] = accentNames.map((name) =>
  accents[name].main.replace("#", "").toUpperCase(),
);
