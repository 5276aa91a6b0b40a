// Plain JavaScript: it brings in the loader that reads TypeScript.
import { register } from "tsx/esm/api";

process.once("disconnect", () => process.exit()); // the server has gone
process.once("message", async ({ module, input }) => {
  register();
  const { run } = await import(module);
  process.send({ result: await run(input) });
});
