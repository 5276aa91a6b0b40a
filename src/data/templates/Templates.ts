import { Collection } from "../../base/records/Collection";
import { IndexedDBStorage } from "../../base/records/IndexedDBStorage";
import { mirrorTemplates } from "./mirrorTemplates";
import { Template } from "./Template";

/** All templates of this device. */
export const Templates = new Collection(Template, {
  id: "Templates",
  storage: new IndexedDBStorage<Template>({ id: "Templates" }),
  writesAtOnce: true,
  sort: [{ by: "name" }],
});

mirrorTemplates(Templates);
