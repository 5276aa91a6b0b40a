const ROUNDS = 21;

type Work = () => unknown;

/**
 * Prints how long each work takes, and as a ratio to the first, the plain baseline. They run in turn, so that
 * whatever else the machine does meets all of them; the median counts.
 */
export async function compare(title: string, works: Record<string, Work>, rounds = ROUNDS): Promise<void> {
  const names = Object.keys(works);
  const times = new Map(names.map((name) => [name, [] as number[]]));
  for (let round = 0; round < rounds; round++)
    for (const name of names) times.get(name)?.push(await timeOf(works[name]));

  const medians = names.map((name) => median(times.get(name) ?? []));
  const lines = names.map(
    (name, index) =>
      `  ${name}: ${medians[index].toFixed(2)} ms, ${(medians[index] / medians[0]).toFixed(1)} times the baseline`,
  );
  console.log([title, ...lines].join("\n"));
}

async function timeOf(work: Work): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export function median(times: readonly number[]): number {
  return [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)];
}
