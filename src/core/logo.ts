import { Info } from "./Info";

/** Shown for a brand that has no logo of its own. */
export const defaultLogo = "resources/images/vexo-logo.svg";

export const brandLogo = `resources/images/${Info.branding}-logo.svg`;
