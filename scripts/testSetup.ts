import { configure } from "mobx";
import { afterAll, vi } from "vitest";

configure({ enforceActions: "never" });

// Left alone, these two give up after one second, which a busy machine can need. They wait as long as `expect.poll`.
const PATIENCE = 20_000;
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = PATIENCE) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE) => waitUntil(callback, options);

// Node has no storage of its own: what is kept on the device is kept in memory there.
if (!("indexedDB" in globalThis)) {
  cleanUpAfterwards();
  const { IDBFactory, IDBKeyRange } = await import("fake-indexeddb");
  const { MemoryStorage } = await import("./MemoryStorage.ts");
  Object.assign(globalThis, { indexedDB: new IDBFactory(), IDBKeyRange });
  for (const name of ["localStorage", "sessionStorage"])
    Object.defineProperty(globalThis, name, { value: new MemoryStorage(), configurable: true });
}

/**
 * In Node, one process runs many files. Each gets modules and globals as fresh as the first one's: no stub, timer, stored
 * record or signed-in user of a file reaches the next. Only packages stay loaded.
 */
function cleanUpAfterwards(): void {
  const globals = Object.getOwnPropertyDescriptors(globalThis);
  const timers = recordTimers();
  afterAll(() => {
    Object.assign(vi, { waitFor, waitUntil });
    vi.unstubAllGlobals();
    vi.restoreAllMocks(); // before the globals: a spy on a stub brings the stub back
    for (const timer of timers) clearTimeout(timer);
    for (const name of Reflect.ownKeys(globalThis))
      if (!Object.hasOwn(globals, name)) Reflect.deleteProperty(globalThis, name);
    Object.defineProperties(globalThis, globals);
    vi.resetModules();
  });
}

function recordTimers(): NodeJS.Timeout[] {
  const { setTimeout } = globalThis;
  const timers: NodeJS.Timeout[] = [];
  const recorded = (...args: Parameters<typeof setTimeout>) => {
    const timer = setTimeout(...args);
    timers.push(timer);
    return timer;
  };
  globalThis.setTimeout = Object.assign(recorded, setTimeout);
  return timers;
}
