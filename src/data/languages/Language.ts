import { derived, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A language that templates can be translated into. */
export class Language extends record(
  {
    code: text(""),
    name: text(""),
    nativeName: text(""),
    /** The country whose flag stands for it. */
    region: text(""),
    description: derived(
      ({ name, nativeName }: { name: string; nativeName: string }) => `${name} - ${nativeName}`,
    ),
  },
  { id: "code" },
) {}
