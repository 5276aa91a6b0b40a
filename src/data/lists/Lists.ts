import { Collection } from "../../base/records/Collection";
import { IndexedDBStorage } from "../../base/records/IndexedDBStorage";
import { followDesigns } from "../followDesigns";
import { isHeldForOwner } from "../heldFor";
import { List } from "./List";

/** Where the device keeps its lists. */
export const listsStorage = new IndexedDBStorage<List>({ id: "Lists" });

/** The lists of this device. Those that the server hides from the user are found, but not shown. */
export const Lists = new Collection(List, {
  id: "Lists",
  storage: listsStorage,
  owns: isHeldForOwner,
  writesAtOnce: true,
  sort: [{ by: "name" }],
  filter: (list) => !list.hidden,
});

followDesigns(Lists, listsStorage);
