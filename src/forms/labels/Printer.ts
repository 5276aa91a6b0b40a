import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";

const NUMBER = "(?:25[0-5]|2[0-4]\\d|1\\d\\d|\\d{1,2})";
const ADDRESS = new RegExp(`^(?:https?://)?(?!0)${NUMBER}(?:\\.${NUMBER}){3}$`);

/** A label printer in the local network. */
export class Printer extends record({ id: text(), name: text(""), url: text("") }) {
  get isBlank(): boolean {
    return !this.name?.trim() && !this.url?.trim();
  }

  get isComplete(): boolean {
    return Boolean(this.name?.trim() && this.url?.trim());
  }
}

/** Whether a text is an IP address, with http:// or https:// in front or not. */
export function isPrinterAddress(text: string): boolean {
  return ADDRESS.test(text);
}
