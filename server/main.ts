import { existsSync } from "node:fs";
import { startServer } from "./startServer.ts";

const { PORT, DATA, DEMO_PASSWORD } = process.env;

const server = await startServer({
  port: Number(PORT || 4100),
  dataFolder: DATA || ".data",
  webFolder: existsSync("dist") ? `${process.cwd()}/dist` : undefined,
  demoPassword: DEMO_PASSWORD,
});

async function end(): Promise<void> {
  await server.stop();
  process.exit(0);
}

process.once("SIGINT", end);
process.once("SIGTERM", end);
