import { spawn } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";
import { DEMO_PASSWORD } from "./TestClient.ts";

/** The server in a process of its own, as `npm start` runs it. */
export async function spawnServer(dataFolder: string) {
  const env = { ...process.env, PORT: "0", DATA: dataFolder, DEMO_PASSWORD: DEMO_PASSWORD };
  const child = spawn(process.execPath, ["--import", "tsx", "server/main.ts"], {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  const ended = once(child, "exit");
  const end = async (signal: NodeJS.Signals = "SIGTERM") => {
    child.kill(signal);
    await ended;
  };
  for await (const line of createInterface(child.stdout)) {
    const [address] = /http:\S+/.exec(line) ?? [];
    if (address) return { address, pid: child.pid, end };
  }
  throw new Error("The server didn't start.");
}
