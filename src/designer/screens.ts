import type { Template } from "../data/templates/Template";
import type { Directory } from "../ui/screens";
import type { RulePropertiesInputs } from "./editors/styles/RulePropertiesController";
import type { Picked, PickerInputs } from "./pickers/PickerController";

/** An editor of one part of a template. It writes each change into the template at once. */
type Editor = { inputs: { template: Template }; answer: undefined };

declare module "../core/app" {
  interface AppEvents {
    /** Puts the designer in the place of the portal. The template is new, or the user holds its lock. */
    opendesigner: [template: Template];
  }
}

declare module "../ui/screens/directory" {
  interface Screens {
    formdesigner: Editor;
    "vexo-design-title": Editor;
    "vexo-design-calculations": Editor;
    "vexo-design-conditionalstyles": Editor;
    "vexo-design-defaultdata": Editor;
    "vexo-design-translations": Editor;
    "vexo-cspropertygrid": { inputs: RulePropertiesInputs; answer: undefined };
    "vexo-listselector": { inputs: PickerInputs; answer: Picked };
    "vexo-dataviewselector": { inputs: PickerInputs; answer: Picked };
  }
}

export const designerScreens = {
  formdesigner: () => import("./Designer"),
  "vexo-design-title": () => import("./editors/title/TitleEditor"),
  "vexo-design-calculations": () => import("./editors/calculations/Calculations"),
  "vexo-design-conditionalstyles": () => import("./editors/styles/ConditionalStyles"),
  "vexo-design-defaultdata": () => import("./editors/defaultData/DefaultData"),
  "vexo-design-translations": () => import("./editors/translations/Translations"),
  "vexo-cspropertygrid": () => import("./editors/styles/RuleProperties"),
  "vexo-listselector": () => import("./pickers/ListSelector"),
  "vexo-dataviewselector": () => import("./pickers/DataViewSelector"),
} satisfies Directory;
