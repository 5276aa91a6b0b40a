/** Gives sets that have no name or another's a name of their own: they are chosen by name. */
export function nameDataSets<S extends { name?: string | null }>(
  sets: readonly S[],
): (S & { name: string })[] {
  const present = new Set(sets.map(({ name }) => name));
  const given = new Set<string>();
  return sets.map((set, place) => {
    const wanted = set.name || `Set ${place + 1}`;
    const isOwn = set.name && !given.has(set.name);
    let name = wanted;
    for (let number = 2; !isOwn && (given.has(name) || present.has(name)); number += 1)
      name = `${wanted} (${number})`;
    given.add(name);
    return { ...set, name };
  });
}
