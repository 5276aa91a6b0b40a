import { Collection } from "../../base/records/Collection";
import { LocalStorage } from "../../base/records/LocalStorage";
import { Form } from "./Form";
import { mirrorForms } from "./mirrorForms";

/** While somebody types, a document is stored after this pause, in milliseconds. */
const PAUSE = 300;

/** All documents of this device, the newest first. */
export const Forms = new Collection(Form, {
  id: "Forms",
  storage: new LocalStorage<Form>("Forms", { hold: PAUSE }),
  writesAtOnce: true,
  sort: [{ by: "sortDate", descending: true }],
});

mirrorForms(Forms);
