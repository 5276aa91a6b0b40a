import { type ChildProcess, fork } from "node:child_process";
import { FairTurns } from "../store/FairTurns.ts";

/** In milliseconds. */
const USUAL_TIME = 120_000;
const turns = new FairTurns(2);

/** For whom something is made. What others get is made in other processes. */
export interface Owner {
  userId: string;
  tenantId: string;
}

interface Order {
  module: URL;
  input: unknown;
  owner: Owner;
  /** In milliseconds. */
  mostTime?: number;
}

interface Answer<Result> {
  id: number;
  /** None when the work has failed. */
  answer?: { result: Result };
}

/**
 * Runs `run(input)` of a module in another process: for work whose size a user decides. One that takes too much memory or
 * time ends alone, and the promise fails. A thread wouldn't do: while it renders a picture it can't be ended, and the
 * server's own files wait for the same few helpers. Input and result are plain data.
 */
export function runApart<Result = void>(order: Order): Promise<Result> {
  return turns.take(() => start<Result>(order), order.owner.userId);
}

let launcher: ChildProcess | undefined;
let lastId = 0;
let runningCount = 0;

async function start<Result>({ module, input, owner, mostTime = USUAL_TIME }: Order): Promise<Result> {
  launcher ??= startLauncher();
  const { channel } = launcher;
  const handles = [launcher, channel];
  runningCount += 1;
  for (const handle of handles) handle?.ref(); // the server ends only when the work has
  try {
    const id = ++lastId;
    launcher.send({ id, module: module.href, input, owner: `${owner.tenantId} ${owner.userId}`, mostTime });
    return await answerTo<Result>(id, launcher);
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
    const hear = (message: Answer<Result>) => {
      if (message.id !== id) return;
      from.off("exit", fail);
      if (!message.answer) return fail();
      from.off("message", hear);
      resolve(message.answer.result);
    };
    from.on("message", hear);
    from.once("exit", fail);
  });
}
