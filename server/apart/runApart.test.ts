/*
 * Runs small functions through `runApart` in real processes, and tells these apart by the ids that
 * they return. The tests share one launcher, so a process that has answered may still wait when
 * the next test begins.
 */
import { execFileSync } from "node:child_process";
import { expect, test, vi } from "vitest";
import { runApart } from "./runApart.ts";

const ann = { userId: "ann", tenantId: "mill" };
const pid = () => process.pid;

/** Runs a function in another process: it can use nothing from here. */
function run<Result>(work: () => Result | Promise<Result>, owner = ann, mostTime?: number): Promise<Result> {
  // The function travels as its source text. Encoding keeps signs such as # and % in it from being
  // read as parts of the URL.
  const module = new URL(`data:text/javascript,${encodeURIComponent(`export const run = ${work}`)}`);
  return runApart({ module, input: undefined, owner, mostTime });
}

test("a process goes on for the same user at the same company, and for nobody else", async () => {
  const first = await run(pid);
  expect(await run(pid)).toBe(first);
  const others = [
    { ...ann, tenantId: "dye house" },
    { ...ann, userId: "bob" },
  ];
  for (const owner of others) expect(await run(pid, owner)).not.toBe(first);
});

// The second one exits about 50 ms after its answer, amid the next work, which takes 100: the
// launcher then gives that order to a new process.
test.each([
  ["has ended", () => void setImmediate(() => process.exit())],
  ["ends meanwhile", () => void setTimeout(() => process.exit(), 50)],
])("where a process %s after its work, the next work is done all the same", async (_, work) => {
  await run(work);
  expect(await run(() => new Promise((done) => setTimeout(done, 100, "done")))).toBe("done");
});

test.each<[what: string, work: () => unknown]>([
  ["fails", () => Promise.reject(new Error("This is a test."))],
  [
    "takes too long",
    () => {
      for (;;);
    },
  ],
])("work that %s ends alone, also in a process that has done other work", async (_, work) => {
  const former = await run(pid);
  // The same owner makes this work go to the process of `former`. The endless loop blocks that one
  // entirely, so only the launcher's kill after 1000 ms ends it.
  await expect(run(work, ann, 1000)).rejects.toThrow("ended early");
  expect(await run(pid)).not.toBe(former);
});

test("work is finished when the machine's owner stops the server", async () => {
  const work = async () => {
    // The parent is the launcher. Both must ignore the signal, or the answer 100 ms later would
    // never come.
    for (const id of [process.pid, process.ppid]) process.kill(id, "SIGINT");
    await new Promise((done) => setTimeout(done, 100));
    return "done";
  };
  expect(await run(work)).toBe("done");
});

test("no process is left when the server has gone", async () => {
  const module = "data:text/javascript,export const run = () => process.pid";
  const program = `
    import { runApart } from ${JSON.stringify(new URL("./runApart.ts", import.meta.url))};
    runApart({ module: new URL(${JSON.stringify(module)}), owner: {} }).then(console.log);`;
  const left = Number(
    execFileSync(process.execPath, ["--import", "tsx", "--input-type=module", "-e", program]),
  );
  expect(left).toBeGreaterThan(0);
  await vi.waitUntil(() => !isRunning(left), 5000);
});

function isRunning(id: number): boolean {
  try {
    // Signal 0 only asks whether the process exists, and throws if not.
    return process.kill(id, 0);
  } catch {
    return false;
  }
}
