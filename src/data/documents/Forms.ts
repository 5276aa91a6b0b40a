import { Collection } from "../../base/records/Collection";
import { LocalStorage } from "../../base/records/LocalStorage";
import { Form } from "./Form";
import { followRemovals } from "./followRemovals";
import { mirrorForms } from "./mirrorForms";

/** While somebody types, a document is stored after this pause, in milliseconds. */
const PAUSE = 300;

/** Where the device keeps its documents. */
export const formsStorage = new LocalStorage<Form>("Forms", { hold: PAUSE, backedUp: true });

/** All documents of this device, the newest first. */
export const Forms = new Collection(Form, {
  id: "Forms",
  storage: formsStorage,
  writesAtOnce: true,
  sort: [{ by: "sortDate", descending: true }],
});

mirrorForms(Forms);
followRemovals(Forms, formsStorage);
