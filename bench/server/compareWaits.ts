import type { TestClient } from "../../server/testing/TestClient.ts";
import { wait } from "../../src/base/dates/clock.ts";
import { median } from "../compare.ts";

const ROUNDS = 5;

/**
 * Prints how long a small request takes at worst while the server works, and as a ratio to a quiet server. Both are
 * watched equally long, as the worst of more requests is worse.
 */
export async function compareWaits(
  other: TestClient,
  title: string,
  work: (round: number) => Promise<unknown>,
): Promise<void> {
  const quiet: number[] = [];
  const busy: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now();
    busy.push(await longestWait(other, work(round)));
    quiet.push(await longestWait(other, wait(performance.now() - start)));
  }
  const [baseline, longest] = [quiet, busy].map(median);
  console.log(
    [
      `The longest wait beside ${title} (below 3)`,
      `  ${longest.toFixed(1)} ms, ${(longest / baseline).toFixed(1)} times that of a quiet server`,
    ].join("\n"),
  );
}

async function longestWait(other: TestClient, work: Promise<unknown>): Promise<number> {
  let isDone = false;
  const done = work.finally(() => {
    isDone = true;
  });
  let longest = 0;
  while (!isDone) {
    const start = performance.now();
    await other.get("account/xsrf");
    longest = Math.max(longest, performance.now() - start);
  }
  await done;
  return longest;
}
