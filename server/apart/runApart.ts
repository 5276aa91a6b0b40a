import { fork } from "node:child_process";
import { once } from "node:events";
import { constants, getPriority, setPriority } from "node:os";
import { Turns } from "../../src/base/transfer/Turns.ts";

const MOST_MEGABYTES = 512;
/** In milliseconds. */
const USUAL_TIME = 120_000;
/** Steps below the server, whose answers come first where cores are few. With more, a busy machine would never finish. */
const PRIORITY_STEPS = 5;
const turns = new Turns(2);

/**
 * Runs `run(input)` of a module in a process of its own: for work whose size a user decides. One that takes too much
 * memory or time ends alone, and the promise fails. A thread wouldn't do: while it renders a picture it can't be ended,
 * and the server's own files wait for the same few helpers. Input and result are plain data.
 */
export function runApart<Result = void>(module: URL, input: unknown, mostTime = USUAL_TIME): Promise<Result> {
  return turns.take(() => start<Result>(module, input, mostTime));
}

async function start<Result>(module: URL, input: unknown, mostTime: number): Promise<Result> {
  const work = fork(new URL("./apartProcess.mjs", import.meta.url), {
    execArgv: [`--max-old-space-size=${MOST_MEGABYTES}`],
    serialization: "advanced",
  });
  if (work.pid)
    setPriority(work.pid, Math.min(getPriority() + PRIORITY_STEPS, constants.priority.PRIORITY_LOW));
  const timer = setTimeout(() => work.kill("SIGKILL"), mostTime);
  const answer = once(work, "message").then(([{ result }]) => result);
  const end = once(work, "exit").then(() => {
    throw new Error("The work has ended early: it failed, or took too much memory or time.");
  });
  try {
    work.send({ module: module.href, input });
    return await Promise.race([answer, end]);
  } finally {
    clearTimeout(timer);
    work.kill("SIGKILL");
  }
}
