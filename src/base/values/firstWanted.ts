/** The first value that the wishes leave: each leaves those that meet it, if any does. */
export function firstWanted<Value>(
  values: readonly Value[],
  wishes: readonly ((value: Value) => boolean)[],
): Value | undefined {
  let left = values;
  for (const wish of wishes) {
    if (left.length < 2) break;
    const wanted = left.filter(wish);
    if (wanted.length) left = wanted;
  }
  return left[0];
}
