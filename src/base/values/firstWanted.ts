/** The first value that the wishes leave: each leaves those that meet it, if any does. */
export function firstWanted<Value>(
  values: readonly Value[],
  wishes: Iterable<(value: Value) => boolean>,
): Value | undefined {
  if (values.length < 2) return values[0];
  let left = values;
  for (const wish of wishes) {
    const wanted = left.filter(wish);
    if (wanted.length) left = wanted;
    if (left.length === 1) break;
  }
  return left[0];
}
