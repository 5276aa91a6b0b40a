import { Collection } from "../../base/records/Collection";
import { IndexedDBStorage } from "../../base/records/IndexedDBStorage";
import { List } from "./List";

/** The lists of this device. Those that the server hides from the user are found, but not shown. */
export const Lists = new Collection(List, {
  id: "Lists",
  storage: new IndexedDBStorage({ id: "Lists" }),
  writesAtOnce: true,
  sort: [{ by: "name" }],
  filter: (list) => !list.hidden,
});
