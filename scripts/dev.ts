import { spawn } from "node:child_process";
import { createServer } from "vite";

/** Vexo as you type: the page reloads itself, the server starts anew at each change. */
const port = Number(process.env.PORT || 4100);
const apiPort = process.env.API_PORT || String(port + 1);
process.env.API_PORT = apiPort;

const page = await createServer({ server: { port, strictPort: true } });
await page.listen();

const server = spawn("tsx", ["watch", "--clear-screen=false", "server/main.ts"], {
  stdio: "inherit",
  env: { ...process.env, PORT: apiPort },
  shell: process.platform === "win32",
});
page.printUrls();

for (const signal of ["SIGINT", "SIGTERM"] as const)
  process.once(signal, async () => {
    server.kill(signal);
    await page.close();
    process.exit(0);
  });
