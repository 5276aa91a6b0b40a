// Plain JavaScript, so that it starts at once.
import { fork } from "node:child_process";
import { constants, getPriority, setPriority } from "node:os";

/** Steps below the server, whose answers come first where cores are few. With more, a busy machine would never finish. */
const PRIORITY_STEPS = 5;
/** Of each process. */
const MOST_MEGABYTES = 512;
/** So long a process waits for more, in milliseconds. */
const PATIENCE = 10_000;

setPriority(Math.min(getPriority() + PRIORITY_STEPS, constants.priority.PRIORITY_LOW));

const helpers = new Set();

process.on("message", async ({ id, owner, mostTime, ...order }) => {
  const latest = performance.now() + mostTime;
  const waiting = [...helpers].filter(({ isWaiting }) => isWaiting);
  const known = waiting.find((helper) => helper.owner === owner);
  if (!known) waiting[0]?.end(); // so there are never more of them than orders at a time
  // What ends one that has worked before can be left from then: a new one shows whether it is the order.
  const answer = (await known?.carryOut(order, latest)) ?? (await new Helper(owner).carryOut(order, latest));
  process.send({ id, answer });
});

// Ctrl+C reaches all processes of a terminal, and the server finishes what it has begun.
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => {});

// The server has gone.
process.once("disconnect", () => {
  for (const helper of helpers) helper.end();
  process.exit();
});

/**
 * A process that loads the code once, and carries out one order after another. All of them are of one owner: it may
 * remember what it has seen, and the files that it reads may have taken it over.
 */
class Helper {
  isWaiting = false;
  #timer;
  #answered = () => {};
  #process = fork(new URL("./apartProcess.mjs", import.meta.url), {
    execArgv: [`--max-old-space-size=${MOST_MEGABYTES}`],
    serialization: "advanced",
  });

  constructor(owner) {
    this.owner = owner;
    helpers.add(this);
    this.#process.on("message", (answer) => this.#answered(answer));
    for (const event of ["exit", "error"])
      this.#process.on(event, () => {
        helpers.delete(this);
        this.#answered();
      });
  }

  /** Returns nothing when it ends before it answers, by itself or because its time is over. */
  async carryOut(order, latest) {
    this.isWaiting = false;
    this.#endIn(latest - performance.now());
    const answer = await new Promise((resolve) => {
      this.#answered = resolve;
      this.#process.send(order);
    });
    this.isWaiting = Boolean(answer);
    this.#endIn(answer ? PATIENCE : 0);
    return answer;
  }

  end() {
    this.isWaiting = false;
    this.#process.kill("SIGKILL");
  }

  #endIn(milliseconds) {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.end(), milliseconds);
  }
}
