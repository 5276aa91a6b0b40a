/** Keeps what a function returns for each text. With `most` results kept, it starts afresh. */
export function memoize<T extends object | string | null>(
  make: (text: string) => T,
  most: number,
): (text: string) => T {
  const kept = new Map<string, T>();
  return (text) => {
    const known = kept.get(text);
    if (known !== undefined) return known;

    const made = make(text);
    if (kept.size >= most) kept.clear();
    kept.set(text, made);
    return made;
  };
}
