/** A pattern from a template. Text that is no pattern counts as none. */
export function compilePattern(pattern: string | undefined): RegExp | undefined {
  try {
    return pattern ? new RegExp(pattern) : undefined;
  } catch {
    return undefined;
  }
}
