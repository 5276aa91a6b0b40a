import { flag, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A property of a conditional style, while being edited. */
export class Property extends record(
  {
    name: text(),
    value: value<unknown>(),
    /** The property is expressly none. */
    is_null: flag(false),
  },
  { id: "name" },
) {
  constructor(data: { name?: string; value?: unknown; is_null?: boolean | null } = {}) {
    super({ ...data, is_null: data.is_null ?? data.value === null });
  }
}
