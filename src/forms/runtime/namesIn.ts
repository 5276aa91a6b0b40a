const NAME_IN_BRACES = /\{([^{}]*)\}/g;
const MOST_KEPT = 2000;

const known = new Map<string, readonly string[]>();

/** The names that stand in braces in a formula, a rule, a caption or a text template, each once. */
export function namesIn(text: string): readonly string[] {
  const names = known.get(text);
  if (names) return names;

  const found = [...new Set(Array.from(text.matchAll(NAME_IN_BRACES), ([, name]) => name))];
  if (known.size >= MOST_KEPT) known.clear();
  known.set(text, found);
  return found;
}
