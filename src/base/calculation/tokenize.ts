/**
 * Splits a formula into tokens that end with one of type "end". `tokenize` skips blanks and hands
 * `readToken` a reader that tries a pattern exactly at the current position and moves on only if
 * it matches. Text that no pattern fits throws a `FormulaSyntaxError`.
 */
export type Token =
  | { type: "number"; value: number }
  | { type: "text"; value: string }
  | { type: "placeholder"; name: string }
  | { type: "name"; name: string }
  | { type: "sign"; sign: string }
  | { type: "end" };

export class FormulaSyntaxError extends Error {}

const BLANKS = /[ \t\r\n]*/y;
const NUMBER = /(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?/y;
const TEXT = /'(?:[^'\\\r\n]|\\[^\r\n])*'|"(?:[^"\\\r\n]|\\[^\r\n])*"/y;
const PLACEHOLDER = /\{([^{}]*)\}/y;
const NAME = /[\p{L}_$][\p{L}\d_$]*/uy;
/**
 * Longer signs must stand before their beginnings, or "===" would be read as "==" and "=" would
 * fail.
 */
const SIGN = /===|!==|\*\*|<=|>=|==|!=|&&|\|\||[()[\],.?:!+\-*/%<>]/y;

/**
 * An incomplete code falls through to the last branch, which keeps the character: "\x41" gives
 * "A", but "\x4" gives "x4".
 */
const ESCAPE = /\\(?:x([\da-fA-F]{2})|u([\da-fA-F]{4})|(.))/gsu;
const controlCharacters: Record<string, string> = {
  n: "\n",
  t: "\t",
  r: "\r",
  b: "\b",
  f: "\f",
  v: "\v",
  0: "\0",
};

/** The tokens of an expression. One semicolon at its end means nothing. */
export function tokenize(formula: string): Token[] {
  const text = formula.replace(/;\s*$/, "");
  const tokens: Token[] = [];
  let position = 0;

  const read = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = position;
    const match = pattern.exec(text);
    if (match) position = pattern.lastIndex;
    return match;
  };

  // Blanks are skipped before the end is tested; otherwise a blank at the end would reach
  // `readToken` and throw.
  for (read(BLANKS); position < text.length; read(BLANKS)) tokens.push(readToken(read));
  tokens.push({ type: "end" });
  return tokens;
}

function readToken(read: (pattern: RegExp) => RegExpExecArray | null): Token {
  // Numbers come before signs, so that ".5" isn't split into a dot and 5.
  const number = read(NUMBER);
  if (number) return { type: "number", value: Number(number[0]) };
  const text = read(TEXT);
  if (text) return { type: "text", value: readEscapes(text[0].slice(1, -1)) };
  const placeholder = read(PLACEHOLDER);
  if (placeholder) return { type: "placeholder", name: placeholder[1] };
  const name = read(NAME);
  if (name) return { type: "name", name: name[0] };
  const sign = read(SIGN);
  if (sign) return { type: "sign", sign: sign[0] };
  throw new FormulaSyntaxError("Unexpected character");
}

function readEscapes(text: string): string {
  return text.replace(ESCAPE, (_, byte?: string, unit?: string, character?: string) => {
    if (character !== undefined) return controlCharacters[character] ?? character;
    return String.fromCharCode(Number.parseInt(byte ?? unit ?? "", 16));
  });
}
