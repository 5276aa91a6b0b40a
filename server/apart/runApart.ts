import { Worker } from "node:worker_threads";
import { Turns } from "../../src/base/transfer/Turns.ts";

const MOST_MEGABYTES = 512;
/** In milliseconds. */
const USUAL_TIME = 120_000;
const turns = new Turns(2);

/**
 * Runs `run(input)` of a module in a thread of its own: for work whose size a user decides. A thread that takes too much
 * memory or time ends alone, and the promise fails. Input and result are plain data.
 */
export function runApart<Result = void>(
  module: URL,
  input: unknown,
  mostTime = USUAL_TIME,
): Promise<Result> {
  return turns.take(() => start<Result>(module, input, mostTime));
}

function start<Result>(module: URL, input: unknown, mostTime: number): Promise<Result> {
  const thread = new Worker(new URL("./apartThread.mjs", import.meta.url), {
    workerData: { module: module.href, input },
    execArgv: [],
    resourceLimits: { maxOldGenerationSizeMb: MOST_MEGABYTES },
  });
  const timer = setTimeout(() => thread.terminate(), mostTime);
  return new Promise<Result>((resolve, reject) => {
    thread.once("message", resolve);
    thread.once("error", reject);
    thread.once("exit", () => reject(new Error("The work was ended: it took too long.")));
  }).finally(() => clearTimeout(timer));
}
