import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { FormGroup } from "./FormGroup";

/** The groups that the user may put documents into. */
export const FormGroups = new Collection(FormGroup, {
  id: "FormGroups",
  storage: apiStorage("formGroups/currentUser/"),
});
