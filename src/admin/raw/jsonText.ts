import { isHeld } from "../../base/numbers/numberFormat";

/** The value of a JSON text; undefined when it is none. */
export function readJson(text: string, { trimsTexts = false } = {}): unknown {
  try {
    return JSON.parse(text, (_, value) => (trimsTexts && typeof value === "string" ? value.trim() : value));
  } catch {
    return undefined;
  }
}

/** A number in a JSON text that would be stored as another one, as it has too many digits. */
export function unheldNumber(text: string): string | undefined {
  const tokens = Array.from(text.matchAll(/"(?:[^"\\]|\\.)*"|-?\d[\d.eE+-]*/g), ([token]) => token);
  return tokens.find((token) => !token.startsWith('"') && !(isHeld(token) && Number.isFinite(Number(token))));
}

export function indented(value: unknown): string {
  return JSON.stringify(value, null, 4);
}

/** Sets members of some objects, by their places, in the JSON text of a list of objects. All else stays as typed. */
export function amendItems(text: string, amendments: ReadonlyMap<number, object>): string {
  let amended = text;
  for (const [place, [start, end]] of [...itemSpans(text).entries()].reverse()) {
    const members = amendments.get(place);
    if (!members) continue;
    const item = indented({ ...JSON.parse(text.slice(start, end)), ...members });
    amended = amended.slice(0, start) + item.replaceAll("\n", "\n    ") + amended.slice(end);
  }
  return amended;
}

function itemSpans(text: string): [start: number, end: number][] {
  const spans: [number, number][] = [];
  const opened: number[] = [];
  for (const { 0: token, index } of text.matchAll(/"(?:[^"\\]|\\.)*"|[{}]/g)) {
    if (token === "{") opened.push(index);
    const start = token === "}" ? opened.pop() : undefined;
    if (start !== undefined && opened.length === 0) spans.push([start, index + 1]);
  }
  return spans;
}
