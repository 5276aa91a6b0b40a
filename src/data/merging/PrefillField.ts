import { present } from "../../base/records/checks";
import { derived, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A field that the user fills in once for many new documents. */
export class PrefillField extends record({
  id: text(undefined, { readOnly: true }),
  targetKey: text(undefined, { checks: [present("Field value is missing.")] }),
  isEmpty: derived(({ targetKey }: { targetKey?: string }) => !targetKey),
}) {}
