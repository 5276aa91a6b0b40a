import { type ChildProcess, fork } from "node:child_process";
import { FairTurns } from "../store/FairTurns.ts";

const MOST_MEGABYTES = 512;
/** In milliseconds. */
const USUAL_TIME = 120_000;
const turns = new FairTurns(2);

interface Answer<Result> {
  id: number;
  isDone: boolean;
  result: Result;
}

/**
 * Runs `run(input)` of a module in a process of its own: for work whose size a user decides. One that takes too much
 * memory or time ends alone, and the promise fails. A thread wouldn't do: while it renders a picture it can't be ended,
 * and the server's own files wait for the same few helpers. Input and result are plain data.
 */
export function runApart<Result = void>(module: URL, input: unknown, mostTime = USUAL_TIME): Promise<Result> {
  return turns.take(() => start<Result>(module, input, mostTime));
}

let launcher: ChildProcess | undefined;
let lastId = 0;
let runningCount = 0;

async function start<Result>(module: URL, input: unknown, mostTime: number): Promise<Result> {
  launcher ??= startLauncher();
  const { channel } = launcher;
  const handles = [launcher, channel];
  runningCount += 1;
  for (const handle of handles) handle?.ref(); // the server ends only when the work has
  try {
    const order = { id: ++lastId, module: module.href, input, mostTime, mostMegabytes: MOST_MEGABYTES };
    launcher.send(order);
    return await answerTo<Result>(order.id, launcher);
  } finally {
    runningCount -= 1;
    if (runningCount === 0) for (const handle of handles) handle?.unref();
  }
}

/**
 * A small process that starts the others. To start one, the system copies the memory map of whoever asks for it: the
 * server would answer nobody for a tenth of a second each time.
 */
function startLauncher(): ChildProcess {
  const started = fork(new URL("./apartLauncher.mjs", import.meta.url), {
    execArgv: [],
    serialization: "advanced",
  });
  started.setMaxListeners(0);
  started.once("exit", () => {
    launcher = undefined;
  });
  return started;
}

function answerTo<Result>(id: number, from: ChildProcess): Promise<Result> {
  return new Promise((resolve, reject) => {
    const fail = () => {
      from.off("message", hear);
      reject(new Error("The work has ended early: it failed, or took too much memory or time."));
    };
    const hear = (answer: Answer<Result>) => {
      if (answer.id !== id) return;
      from.off("exit", fail);
      if (!answer.isDone) return fail();
      from.off("message", hear);
      resolve(answer.result);
    };
    from.on("message", hear);
    from.once("exit", fail);
  });
}
