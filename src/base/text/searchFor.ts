import { replaceAccented } from "./strings";

/** Returns a test for texts that contain the term, whatever the case and the accents on either side. */
export function searchFor(term: string): (text: string | null | undefined) => boolean {
  const wanted = plain(term.trim());
  return (text) => plain(text ?? "").includes(wanted);
}

function plain(text: string): string {
  return replaceAccented(text).toLowerCase();
}
