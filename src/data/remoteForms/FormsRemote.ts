import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { FormIO } from "./FormIO";

/** The server's documents that match the last query, in its order. `total` counts those that weren't sent, too. */
export const FormsRemote = new Collection(FormIO, {
  id: "FormsRemote",
  storage: apiStorage("form/", { root: "forms", params: { skip: 0, page: 1, limit: null }, timeout: 60_000 }),
});
