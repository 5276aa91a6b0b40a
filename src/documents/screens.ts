import type { NestedRows } from "../data/documents/getDataNested";
import type { Template } from "../data/templates/Template";
import type { NewFormOptions } from "../forms/runtime/buttons/createFromOptions";
import type { Directory } from "../ui/screens";

declare module "../ui/screens/directory" {
  interface Screens {
    /**
     * Lets the user choose what is to be made of these documents. Answers nothing when they give up, or when nothing
     * can be made of them, which it tells.
     */
    "vexo-newform": {
      inputs: { forms: NewFormOptions["forms"]; pluckKey?: string; allowDeselect: boolean };
      answer: NewFormOptions;
    };
    /** Answers the key paths of the rows that the user picks. */
    "vexo-pluckmerge-dialog": {
      inputs: {
        fieldMappings: NewFormOptions["fieldMappings"];
        pluckKey: string;
        records: NestedRows;
        template: Template;
      };
      answer: readonly string[];
    };
  }
}

export const documentScreens: Directory = {};
