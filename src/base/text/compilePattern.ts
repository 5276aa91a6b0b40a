/** What a field says of a text that its pattern doesn't fit. */
export const WRONG_FORM = "The text doesn't have the expected form.";

/** A pattern from a template. Text that is no pattern counts as none. */
export function compilePattern(pattern: string | undefined): RegExp | undefined {
  try {
    return pattern ? new RegExp(pattern) : undefined;
  } catch {
    return undefined;
  }
}
