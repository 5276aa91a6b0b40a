import { text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** One of the values that the server offers for a setting. */
export class Choice extends record({ name: text(), value: value<string | number>() }, { id: "value" }) {}
