/** One colour that users choose for a status, a tag or an icon. */
export interface Accent {
  dark: string;
  /**
   * accentColors offers this one for choice, without its "#" and in capitals, so it has to be
   * written with six hexadecimal digits.
   */
  main: string;
  soft: string;
}

/**
 * Checked with "satisfies" and not annotated as a Record: an annotation would widen the keys to
 * string, and AccentName would then accept any name.
 */
export const accents = {
  default: { dark: "#192434", main: "#192434", soft: "#F5F5F5" },
  amber: { dark: "#FFA000", main: "#FFC107", soft: "#FFF8E1" },
  blue: { dark: "#2446CE", main: "#365AE7", soft: "#E9ECFD" },
  blueGrey: { dark: "#455A64", main: "#607D8B", soft: "#ECEFF1" },
  cyan: { dark: "#0097A7", main: "#00BCD4", soft: "#E0F7FA" },
  deepOrange: { dark: "#CD4031", main: "#ED5238", soft: "#FEECEE" },
  deepPurple: { dark: "#512DA8", main: "#673AB7", soft: "#EDE7F6" },
  green: { dark: "#009B44", main: "#00BD5B", soft: "#E3F7EB" },
  grey: { dark: "#4C5F6D", main: "#698296", soft: "#ECF0F5" },
  indigo: { dark: "#283593", main: "#3949AB", soft: "#C5CAE9" },
  lightBlue: { dark: "#3A93DA", main: "#44B5FE", soft: "#E4F7FF" },
  lightGreen: { dark: "#689F38", main: "#8BC34A", soft: "#F1F8E9" },
  lime: { dark: "#AFB42B", main: "#CDDC39", soft: "#F9FBE7" },
  orange: { dark: "#F57C00", main: "#FF9800", soft: "#FFF3E0" },
  pink: { dark: "#C2185B", main: "#E91E63", soft: "#FCE4EC" },
  purple: { dark: "#474573", main: "#575688", soft: "#EAEAF0" },
  red: { dark: "#DB2835", main: "#FC3D3B", soft: "#FFEBEF" },
  teal: { dark: "#007768", main: "#009486", soft: "#D8F3F2" },
  yellow: { dark: "#FBC02D", main: "#FFEB3B", soft: "#FFFDE7" },
} satisfies Record<string, Accent>;

/**
 * A new accent extends this type by itself, and so the palette's accent record. The list
 * accentNames is kept by hand: an accent missing there, as yellow is, can't be picked from it.
 */
export type AccentName = keyof typeof accents;
