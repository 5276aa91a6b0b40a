import { AsyncWebStorage } from "./AsyncWebStorage";
import { IndexedDB } from "./database/IndexedDB";
import type { Entity } from "./Entity";

/** Keeps records in an object store of the device's database. */
export class IndexedDBStorage<R extends Entity> extends AsyncWebStorage<R> {
  constructor({ id, database = "vexo1" }: { id: string; database?: string }) {
    const otherTabs = globalThis.document && new BroadcastChannel(`${database}/${id}`);
    super(IndexedDB.get({ id, database }), otherTabs);
  }
}
