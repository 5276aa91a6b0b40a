// Plain JavaScript: the loader that reads TypeScript takes a while, and most queries don't need it.
import { parentPort, workerData } from "node:worker_threads";
import Sqlite from "libsql";

const sqlite = new Sqlite(workerData);
sqlite.exec("PRAGMA query_only = ON");
let database;

parentPort.on("message", async ({ text, values, module, input }) => {
  const work = module ? await load(module, input) : () => read(text, values);
  // Goes out after any modules are loaded and before the work, which then blocks this thread until
  // it is done.
  parentPort.postMessage("begins");
  const answer = work();
  // The buffer of a byte answer is moved, not copied, so this thread can't use it afterwards.
  parentPort.postMessage(answer, answer instanceof Uint8Array ? [answer.buffer] : []);
});

function read(text, values) {
  // Takes the first column of the first row; a query without rows throws here.
  const [[value]] = sqlite.prepare(text).raw().all(values);
  return value;
}

async function load(module, input) {
  database ??= await openDatabase();
  const { answer } = await import(module);
  return () => database.readAtOnce(() => answer(database, input));
}

async function openDatabase() {
  const { register } = await import("tsx/esm/api");
  register();
  const { Database } = await import("./Database.ts");
  return new Database(workerData);
}
