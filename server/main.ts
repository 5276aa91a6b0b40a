/*
 * Checks the settings, starts the server and keeps it until a signal, the loss of its parent
 * process or of its data folder. Reasons not to start are printed before it exits with code 1.
 */
import { existsSync } from "node:fs";
import { mistakeInSettings } from "./mistakeInSettings.ts";
import { startServer } from "./startServer.ts";
import { UnusableFolder } from "./store/claimFolder.ts";

// Has to come before anything creates files, as it doesn't change existing ones.
process.umask(0o077); // the data are nobody else's on this machine

const mistake = mistakeInSettings(process.env);
if (mistake) giveUp(mistake);

const { PORT, DATA, ADDRESS, DEMO_PASSWORD } = process.env;
const port = Number(PORT || 4100);
const dataFolder = DATA || ".data";

const server = await startServer({
  port,
  dataFolder,
  webFolder: existsSync("dist") ? `${process.cwd()}/dist` : undefined,
  publicAddress: ADDRESS ? new URL(ADDRESS).origin : undefined,
  demoPassword: DEMO_PASSWORD,
  isWatched: true,
}).catch((error) => giveUp(reasonOf(error)));

// What goes into a deleted folder is lost, though the disk takes it.
setInterval(() => {
  if (existsSync(`${dataFolder}/vexo.db`)) return;
  console.error(`The folder ${dataFolder} is gone. Vexo ends: start it again to begin anew.`);
  // Exits with code 0, which `keepRunning.mjs` doesn't answer with a new start.
  process.exit();
}, 1000);

let ending: Promise<void> | undefined;

async function end(): Promise<void> {
  // A signal and a disconnect may both come: they share one stop.
  ending ??= server.stop();
  await ending;
  process.exit(0);
}

for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, end);
// To and from `keepRunning.mjs`.
process.once("disconnect", end);
// Sent only once the server has started, since a crash after it leads to a restart. Without a
// parent's channel, `send` is undefined.
process.send?.("serves");

function giveUp(reason: string): never {
  console.error(reason);
  process.exit(1);
}

function reasonOf(error: NodeJS.ErrnoException): string {
  if (error instanceof UnusableFolder) return error.message;
  if (error.code === "EADDRINUSE")
    return `Port ${port} is taken by another program. Choose another one: PORT=${port + 100} npm start`;
  if (error.code === "EACCES")
    return `You may not use port ${port}. Choose one above 1023: PORT=4100 npm start`;
  throw error;
}
