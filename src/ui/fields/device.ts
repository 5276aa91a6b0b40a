import { browserFacts } from "../../platform/browser";

const { os } = browserFacts();

/** Phones and tablets: their keyboard covers half of the page, and follows the kind of input. */
export const isMobile = os === "Android" || os === "iOS";
export const isIOS = os === "iOS";
/** How long a keyboard takes to come up, in milliseconds. */
export const KEYBOARD_TIME = 300;
