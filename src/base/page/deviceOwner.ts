const KEY = "vexo-owner";
const SHARED_KEY = "vexo-shared";

let owner: string | undefined;

/**
 * The account (user, company and partner) whose work this device shows. It outlasts a sign-out, so that the work can
 * go on offline, and changes when another account signs in. Empty before the first sign-in.
 */
export const deviceOwner = {
  /** As this tab knows it: each tab changes over by itself, once it has put the former owner's work away. */
  get current(): string {
    owner ??= localStorage.getItem(KEY) ?? "";
    return owner;
  },

  /** Several people have signed in here, one after the other. */
  get isShared(): boolean {
    return localStorage.getItem(SHARED_KEY) !== null;
  },

  noteShared(): void {
    localStorage.setItem(SHARED_KEY, "true");
  },

  /** Another account has signed in, and this tab has yet to change over. */
  isLeaving: false,

  /** Returns whether this is the first tab to change over. */
  changeTo(next: string): boolean {
    owner = next;
    deviceOwner.isLeaving = false;
    if (localStorage.getItem(KEY) === next) return false;
    localStorage.setItem(KEY, next);
    return true;
  },
};
