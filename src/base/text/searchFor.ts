import { replaceAccented } from "./strings";

/** Lower-case letters that no accent can be taken from, as people write them who lack the key. */
const spelledOut: Readonly<Record<string, string>> = {
  ß: "ss",
  æ: "ae",
  œ: "oe",
  ø: "o",
  ł: "l",
  đ: "d",
  ı: "i",
};
const spelledOutLetters = new RegExp(`[${Object.keys(spelledOut).join("")}]`, "g");

/** Returns a test for texts that contain the term, whatever the case and the accents on either side. */
export function searchFor(term: string): (text: string | null | undefined) => boolean {
  const wanted = searchable(term.trim());
  return (text) => searchable(text ?? "").includes(wanted);
}

/** A text as searches compare it. */
export function searchable(text: string): string {
  const plain = replaceAccented(text).toLowerCase();
  return plain.replace(spelledOutLetters, (letter) => spelledOut[letter]);
}
