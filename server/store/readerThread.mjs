// Plain JavaScript: a thread starts without the loader that reads TypeScript.
import { parentPort, workerData } from "node:worker_threads";
import Sqlite from "libsql";

const sqlite = new Sqlite(workerData);
sqlite.exec("PRAGMA query_only = ON");

parentPort.on("message", ({ text, values }) => {
  const [[value]] = sqlite.prepare(text).raw().all(values);
  parentPort.postMessage(value);
});
