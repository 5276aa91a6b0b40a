import { Collection } from "../../base/records/Collection";
import { LocalStorage } from "../../base/records/LocalStorage";
import { isHeldForOwner } from "../heldFor";
import { Form } from "./Form";
import { followOtherTabs } from "./followOtherTabs";
import { mirrorForms } from "./mirrorForms";

/** In milliseconds: an edit that changes a document several times stores it once. What waits longer is lost to other tabs. */
const PAUSE = 10;

/** Where the device keeps its documents. */
export const formsStorage = new LocalStorage<Form>("Forms", { hold: PAUSE, backedUp: true });

/** The documents that this device holds for its owner, the newest first. */
export const Forms = new Collection(Form, {
  id: "Forms",
  storage: formsStorage,
  owns: (row) => isHeldForOwner(row) && !row.isOthers,
  writesAtOnce: true,
  sort: [{ by: "sortDate", descending: true }],
});

mirrorForms(Forms);
followOtherTabs(Forms, formsStorage);
