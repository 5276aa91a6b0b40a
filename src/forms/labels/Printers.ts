import { Collection } from "../../base/records/Collection";
import { LocalStorage } from "../../base/records/LocalStorage";
import { Printer } from "./Printer";

/** The label printers that this device knows, whoever uses it. */
export const Printers = new Collection(Printer, {
  id: "Printers",
  storage: new LocalStorage<Printer>("Printers"),
});
