import { compilePattern } from "./compilePattern";

type Places = ReadonlySet<number>;
/** A part of a pattern: leads from places in a text to all those where it can end. */
type Part = (text: string, from: Places) => Places;

/** What matches one character, or stands between two; no references to groups. */
const SINGLE = /\\(?:x[\da-f]{2}|u[\da-f]{4}|c[a-z]|0(?!\d)|[^\dk])|\[(?:\\.|[^\]\\])*\]|[^\\()|*+?]/iy;
const GROUP = /\((?:\?(?:<?[=!]|:|<[^>]+>))?/y;
const TIMES = /(?:[*+?]|\{(\d+)(,?)(\d*)\})\??/y;

/**
 * Returns the test for a pattern that a designer has written; none when the text is no pattern. The browser's own test
 * tries one way through a text after the other, which can take it years. This one follows all ways at once. Only patterns
 * that refer back to their groups need the browser's.
 */
export function patternTest(pattern: string | undefined): ((text: string) => boolean) | undefined {
  const compiled = compilePattern(pattern);
  if (!pattern || !compiled) return undefined;
  const part = new PatternReader(pattern).read();
  return part ? (text) => part(text, placesTo(text.length)).size > 0 : (text) => compiled.test(text);
}

class PatternReader {
  #at = 0;
  #isReadable = true;

  constructor(readonly pattern: string) {}

  read(): Part | undefined {
    const part = this.#readChoice();
    return this.#isReadable ? part : undefined;
  }

  #readChoice(): Part {
    const options = [this.#readSequence()];
    while (this.#take(/\|/y)) options.push(this.#readSequence());
    return (text, from) => new Set(options.flatMap((option) => [...option(text, from)]));
  }

  #readSequence(): Part {
    const parts: Part[] = [];
    while (this.#isReadable && /[^|)]/.test(this.pattern.charAt(this.#at))) parts.push(this.#readRepeated());
    return (text, from) => parts.reduce((places, part) => part(text, places), from);
  }

  #readRepeated(): Part {
    const part = this.#readPart();
    const [sign, least, comma, most] = this.#take(TIMES) ?? [];
    if (!sign) return part;
    if (least)
      return repeated(part, Number(least), comma ? Number(most || Number.POSITIVE_INFINITY) : Number(least));
    return repeated(part, sign[0] === "+" ? 1 : 0, sign[0] === "?" ? 1 : Number.POSITIVE_INFINITY);
  }

  #readPart(): Part {
    const [group] = this.#take(GROUP) ?? [];
    if (group) {
      const part = this.#readChoice();
      this.#take(/\)/y);
      return /[=!]$/.test(group) ? lookingAround(part, group) : part;
    }
    const [source] = this.#take(SINGLE) ?? [];
    if (!source) this.#isReadable = false;
    return single(source ?? "");
  }

  #take(token: RegExp): RegExpExecArray | null {
    token.lastIndex = this.#at;
    const found = token.exec(this.pattern);
    if (found) this.#at = token.lastIndex;
    return found;
  }
}

function single(source: string): Part {
  const test = new RegExp(source, "y");
  const endFrom = (place: number, text: string) => {
    test.lastIndex = place;
    return test.test(text) ? [test.lastIndex] : [];
  };
  return (text, from) => new Set([...from].flatMap((place) => endFrom(place, text)));
}

function repeated(part: Part, least: number, most: number): Part {
  return (text, from) => {
    let latest = from;
    for (let times = 0; times < least && latest.size; times += 1) latest = part(text, latest);
    const reached = new Set(latest);
    for (let times = least; times < most && latest.size; times += 1) {
      latest = new Set([...part(text, latest)].filter((place) => !reached.has(place)));
      for (const place of latest) reached.add(place);
    }
    return reached;
  };
}

/** Passes the places before or after which a part stands, or doesn't: "(?=", "(?!", "(?<=" or "(?<!". */
function lookingAround(part: Part, group: string): Part {
  const isFound = group.includes("<")
    ? (text: string, place: number) => part(text, placesTo(place)).has(place)
    : (text: string, place: number) => part(text, new Set([place])).size > 0;
  return (text, from) => new Set([...from].filter((place) => isFound(text, place) === group.endsWith("=")));
}

function placesTo(end: number): Places {
  return new Set(Array.from({ length: end + 1 }, (_, place) => place));
}
