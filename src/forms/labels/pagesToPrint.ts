/** What may be typed: nothing for all pages, or numbers and ranges such as 1-3,5. */
export const PAGES = /^(?:[1-9]\d*(?:-[1-9]\d*)?(?:,(?!$)|$))*$/;

/** More in one job would keep the page busy for minutes. */
export const MOST_LABELS = 10_000;

/** The pages that a text such as "1-3,5" means, in its order; all of them when it names none. */
export function pagesToPrint(text: string, total: number): (string | number)[] {
  const named = text.split(",").flatMap(pagesOf);
  return named.length > 0 ? named : range(1, total);
}

/** A half range such as "2-" means its one page. */
function pagesOf(part: string): (string | number)[] {
  const [first, second] = part.split(/-+/);
  if (second === undefined) return first ? [first] : [];
  const [from, to] = [first, second].filter(isNumber).map(Number);
  if (from === undefined) return [];
  return to === undefined ? [from] : range(Math.min(from, to), Math.max(from, to));
}

function isNumber(text: string): boolean {
  return text !== "" && Number.isFinite(Number(text));
}

/** Ends where there are more than can be printed. */
function range(first: number, last: number): number[] {
  return Array.from({ length: Math.min(last - first, MOST_LABELS) + 1 }, (_, at) => first + at);
}
