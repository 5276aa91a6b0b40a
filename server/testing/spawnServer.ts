import { spawn } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";
import { DEMO_PASSWORD } from "./TestClient.ts";

/**
 * The server in a process of its own.
 * @param program "server/keepRunning.mjs" starts it anew after a crash, as `npm start` does
 */
export async function spawnServer(dataFolder: string, program = "server/main.ts") {
  const env = {
    MALLOC_ARENA_MAX: "2",
    ...process.env,
    PORT: "0",
    DATA: dataFolder,
    DEMO_PASSWORD: DEMO_PASSWORD,
  };
  const child = spawn(process.execPath, ["--import", "tsx", program], {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  const ended = once(child, "exit");
  const end = async (signal: NodeJS.Signals = "SIGTERM") => {
    child.kill(signal);
    await ended;
  };
  const lines = createInterface(child.stdout)[Symbol.asyncIterator]();
  /** Where it serves, once it does after its next start. */
  const nextAddress = async (): Promise<string> => {
    const { value, done } = await lines.next();
    if (done) throw new Error("The server didn't start.");
    return /http:\S+/.exec(value)?.[0] ?? nextAddress();
  };
  return { address: await nextAddress(), nextAddress, pid: child.pid, end };
}
