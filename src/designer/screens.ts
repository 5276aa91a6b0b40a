import type { Template } from "../data/templates/Template";
import type { Directory } from "../ui/screens";

declare module "../core/app" {
  interface AppEvents {
    /** Puts the designer in the place of the portal. The template is new, or the user holds its lock. */
    opendesigner: [template: Template];
  }
}

declare module "../ui/screens/directory" {
  interface Screens {
    formdesigner: { inputs: { template: Template }; answer: undefined };
  }
}

export const designerScreens: Directory = {};
