// Plain JavaScript, so that it starts at once.
import { appendFileSync, existsSync, readFileSync, writeSync } from "node:fs";
import { workerData } from "node:worker_threads";

/** In milliseconds. */
const LONGEST_TURN = 10_000;
/** So long, memory that grows is one request's. */
const LONG_TURN = 1000;

const { memory, record, pulse, mostMemory } = workerData;
const state = new Int32Array(memory, 0, 2);
/** Where Linux says how long the main thread has worked. */
const mainThread = `/proc/self/task/${process.pid}/stat`;
const isToldApart = existsSync(mainThread);
let [turns, worked, processorTime, memoryBefore] = [-1, 0, 0, 0];

setInterval(() => {
  const spent = timeOfWork() - processorTime;
  processorTime += spent;
  if (state[0] !== turns) {
    turns = state[0];
    worked = 0;
    memoryBefore = process.memoryUsage.rss();
    return;
  }
  // Where the machine sleeps, or is busy with other things, time passes without work.
  worked += Math.min(spent, pulse);
  if (worked > LONGEST_TURN) end("has held up everybody for ten seconds");
  else if (worked > LONG_TURN && process.memoryUsage.rss() - memoryBefore > mostMemory)
    end("has filled the memory");
}, pulse);

/** In milliseconds. Searches and pictures have threads of their own, which mustn't count; elsewhere than on Linux they do. */
function timeOfWork() {
  if (isToldApart) {
    const [user, system] = readFileSync(mainThread, "utf8").split(") ").at(-1).split(" ").slice(11, 13);
    return (Number(user) + Number(system)) * 10; // in hundredths of a second
  }
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

function end(offence) {
  const length = state[1];
  if (length < 0) return;
  // A decoder takes no shared memory.
  const note = Buffer.from(new Uint8Array(memory, state.byteLength, length)).toString();
  const { userId, title = "A request" } = length ? JSON.parse(note) : {};
  // The console's lines pass through the thread that is stuck.
  writeSync(2, `${title} ${userId ? `of the user ${userId} ` : ""}${offence}, so Vexo ends.\n`);
  try {
    if (length) appendFileSync(record, `${JSON.stringify({ ...JSON.parse(note), timestamp: Date.now() })}\n`);
  } finally {
    process.kill(process.pid, "SIGKILL");
  }
}
