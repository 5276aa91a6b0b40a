// Plain JavaScript, so that it starts at once.
import { fork } from "node:child_process";
import { constants, getPriority, setPriority } from "node:os";

/** Steps below the server, whose answers come first where cores are few. With more, a busy machine would never finish. */
const PRIORITY_STEPS = 5;
setPriority(Math.min(getPriority() + PRIORITY_STEPS, constants.priority.PRIORITY_LOW));

const running = new Set();

process.on("message", ({ id, module, input, mostTime, mostMegabytes }) => {
  const work = fork(new URL("./apartProcess.mjs", import.meta.url), {
    execArgv: [`--max-old-space-size=${mostMegabytes}`],
    serialization: "advanced",
  });
  running.add(work);
  const timer = setTimeout(() => work.kill("SIGKILL"), mostTime);
  const end = (answer) => {
    if (!running.delete(work)) return;
    clearTimeout(timer);
    work.kill("SIGKILL");
    process.send({ id, ...answer });
  };
  work.once("message", ({ result }) => end({ result, isDone: true }));
  work.once("exit", () => end({ isDone: false }));
  work.on("error", () => end({ isDone: false }));
  work.send({ module, input });
});

// The server has gone.
process.once("disconnect", () => {
  for (const work of running) work.kill("SIGKILL");
  process.exit();
});
