/*
 * Sets up the device's collection of templates, kept in IndexedDB and sorted by name, and hands it
 * to two functions that work on it from then on. Importing the module is enough to start them.
 */
import { Collection } from "../../base/records/Collection";
import { IndexedDBStorage } from "../../base/records/IndexedDBStorage";
import { followDesigns } from "../followDesigns";
import { isHeldForOwner } from "../heldFor";
import { mirrorTemplates } from "./mirrorTemplates";
import { Template } from "./Template";

/** Where the device keeps its templates. */
export const templatesStorage = new IndexedDBStorage<Template>({ id: "Templates" });

/** All templates of this device. */
export const Templates = new Collection(Template, {
  id: "Templates",
  storage: templatesStorage,
  owns: isHeldForOwner,
  writesAtOnce: true,
  sort: [{ by: "name" }],
});

mirrorTemplates(Templates);
followDesigns(Templates, templatesStorage);
