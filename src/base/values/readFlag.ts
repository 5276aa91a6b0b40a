/** Spreadsheets write "true" and "false" in their own language, people "yes" and "no" in theirs. */
const YES = /^(?:true|1|yes|x|wahr|vrai|vero|verdadero|verdadeiro|waar|sand|sann|sant|ja|oui|sì|sí|sim)$/i;
const NO = /^(?:false|0|no|falsch|faux|falso|onwaar|falskt?|usann|nein|non|não|nee|nej|nei)$/i;

/** What a text that somebody enters says of a box to tick; undefined where it says neither. */
export function readFlag(text: string): boolean | undefined {
  const word = text.trim();
  if (YES.test(word)) return true;
  return NO.test(word) ? false : undefined;
}
