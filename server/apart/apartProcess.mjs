// Plain JavaScript: it brings in the loader that reads TypeScript.
import { register } from "tsx/esm/api";

register();
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => {}); // as in the launcher
process.once("disconnect", () => process.exit()); // the server has gone
process.on("message", async ({ module, input }) => {
  const { run } = await import(module);
  process.send({ result: await run(input) });
});
