/** Below 0 when the first version is older, above 0 when it is newer. Compares part by part as numbers. */
export function compareVersions(first: string, second: string): number {
  const ours = first.split(".").map(Number);
  const theirs = second.split(".").map(Number);
  for (let part = 0; part < Math.max(ours.length, theirs.length); part++) {
    const difference = (ours[part] ?? 0) - (theirs[part] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}
