import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A label printer in the local network. */
export class Printer extends record({ id: text(), name: text(""), url: text("") }) {
  get isBlank(): boolean {
    return !this.name?.trim() && !this.url?.trim();
  }

  get isComplete(): boolean {
    return Boolean(this.name?.trim() && this.url?.trim());
  }
}
