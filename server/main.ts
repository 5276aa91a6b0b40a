import { existsSync } from "node:fs";
import { startServer } from "./startServer.ts";
import { UnusableFolder } from "./store/claimFolder.ts";

const { PORT, DATA, ADDRESS, DEMO_PASSWORD } = process.env;
const port = Number(PORT || 4100);

const server = await startServer({
  port,
  dataFolder: DATA || ".data",
  webFolder: existsSync("dist") ? `${process.cwd()}/dist` : undefined,
  publicAddress: ADDRESS ? new URL(ADDRESS).origin : undefined,
  demoPassword: DEMO_PASSWORD,
}).catch(giveUp);

async function end(): Promise<void> {
  await server.stop();
  process.exit(0);
}

process.once("SIGINT", end);
process.once("SIGTERM", end);

function giveUp(error: NodeJS.ErrnoException): never {
  if (error instanceof UnusableFolder) console.error(error.message);
  else if (error.code === "EADDRINUSE")
    console.error(
      `Port ${port} is taken by another program. Choose another one: PORT=${port + 100} npm start`,
    );
  else throw error;
  process.exit(1);
}
