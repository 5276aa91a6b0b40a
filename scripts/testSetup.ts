import { configure } from "mobx";
import { vi } from "vitest";

configure({ enforceActions: "never" });

// Left alone, these two give up after one second, which a busy machine can need. They wait as long as `expect.poll`.
const PATIENCE = 20_000;
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = PATIENCE) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE) => waitUntil(callback, options);

// Node has no storage of its own: what is kept on the device is kept in memory there.
if (!("indexedDB" in globalThis)) {
  const { indexedDB, IDBKeyRange } = await import("fake-indexeddb");
  const { MemoryStorage } = await import("./MemoryStorage.ts");
  Object.assign(globalThis, { indexedDB, IDBKeyRange });
  Object.defineProperty(globalThis, "localStorage", { value: new MemoryStorage(), configurable: true });
}
