import { replaceAccented } from "./strings";

/** Returns a test for texts that contain the term, whatever the case and the accents on either side. */
export function searchFor(term: string): (text: string | null | undefined) => boolean {
  const wanted = searchable(term.trim());
  return (text) => searchable(text ?? "").includes(wanted);
}

/** A text as searches compare it. */
export function searchable(text: string): string {
  return replaceAccented(text).toLowerCase();
}
