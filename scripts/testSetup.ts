import { configure } from "mobx";

configure({ enforceActions: "never" });

// Node has no storage of its own: what is kept on the device is kept in memory there.
if (!("indexedDB" in globalThis)) {
  const { indexedDB, IDBKeyRange } = await import("fake-indexeddb");
  const { MemoryStorage } = await import("./MemoryStorage.ts");
  Object.assign(globalThis, { indexedDB, IDBKeyRange });
  Object.defineProperty(globalThis, "localStorage", { value: new MemoryStorage(), configurable: true });
}
