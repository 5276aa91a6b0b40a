import { DATE_FORMAT, readDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { plainNumber } from "../../base/numbers/numberFormat";
import { optional, registerType, settings } from "../Component";
import { BaseField } from "./BaseField";

const displaySettings = {
  /** "date": a text that reads as a date is shown as one. */
  dataType: optional<string>(),
  /** Shows markup as text. Else it is shown with its formatting, and nothing in it can act. */
  htmlEncode: false,
};

/** Shows a value that can't be changed here. */
export class DisplayField extends settings(displaySettings, BaseField) {
  protected override valueToRaw(value: unknown): string {
    if (typeof value === "number") return plainNumber(value);
    const date = this.dataType === "date" && typeof value === "string" ? readDate(value) : undefined;
    return date ? formatDate(date, DATE_FORMAT) : super.valueToRaw(value);
  }
}

registerType("displayfield", DisplayField);

declare module "../components/types" {
  interface ComponentTypes {
    displayfield: typeof DisplayField;
  }
}
