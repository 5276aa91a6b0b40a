// Plain JavaScript: it brings in the loader that reads TypeScript.
import { parentPort, workerData } from "node:worker_threads";
import { register } from "tsx/esm/api";

register();
const { run } = await import(workerData.module);
parentPort.postMessage(await run(workerData.input));
