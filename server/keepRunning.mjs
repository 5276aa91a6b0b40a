// Runs the server, and starts it anew when it has crashed. Plain JavaScript, so that it takes little memory beside it.
import { fork } from "node:child_process";
import { fileURLToPath } from "node:url";

/** In milliseconds: a server that crashes at once each time mustn't take the whole processor. */
const PAUSE = 1000;

let server;
let isEnding = false;

function start() {
  let hasServed = false;
  server = fork(fileURLToPath(new URL("./main.ts", import.meta.url)), {
    execArgv: ["--import", "tsx"],
    // Each thread would keep the memory that it has once taken for a large picture.
    env: { MALLOC_ARENA_MAX: "2", ...process.env },
  });
  server.once("message", () => {
    hasServed = true;
  });
  server.once("exit", (code, signal) => {
    // One that couldn't even start has said why.
    if (isEnding || code === 0 || !hasServed) process.exit(code ?? 1);
    console.error(`Vexo has ended by ${signal ?? `an error (code ${code})`}. It starts anew.`);
    setTimeout(start, PAUSE);
  });
}

function end() {
  isEnding = true;
  clearInterval(parentWatch);
  if (server.connected)
    server.disconnect(); // it ends in peace
  else process.exit();
}

for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, end);

// A signal to `npm start` can end nothing but the shell between.
const { ppid, env } = process;
const parentWatch = env.npm_lifecycle_event && setInterval(() => process.ppid !== ppid && end(), PAUSE);

start();
