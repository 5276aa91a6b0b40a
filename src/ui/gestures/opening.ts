import { isLoadingWindow } from "../screens/openWindows";
import { tabStops } from "../tabStops";

const TO_CHECK = "[role=menuitemcheckbox]";
const BUTTONS = `button, a, [role=button], [role=menuitem], [role=option], ${TO_CHECK}`;
/** Lies over the page while a menu is open. */
const MENU_LAYER = ".menu-layer";
/** Beneath a window, a mask keeps nothing from anybody. */
const MASK = ".mask:not([inert])";

/**
 * What a press opens takes a moment to be there, and whoever knows the program doesn't wait for it. What is typed meanwhile is
 * kept for the field that gets the focus. Whoever presses something else keeps the focus there. The second click of a double
 * click does nothing to what the first one has brought under the pointer.
 */
class Opening {
  #pressed: Element | null = null;
  /** Something has opened, or a window closed, since the last press, */
  #hasOpened = false;
  /** or the last press was meant for something that wasn't there yet. */
  #isLeft = false;
  /** What has been typed since the last press, while nothing could take it. */
  #typed = "";

  constructor(page: Window | undefined = globalThis.window) {
    const first = { capture: true };
    for (const part of ["mousedown", "click", "dblclick"] as const)
      page?.addEventListener(part, (event) => this.#press(event), first);
    page?.addEventListener("keydown", (event) => this.#key(event), first);
    page?.addEventListener("focusin", () => this.#enterTyped());
  }

  /** A document, a page, a row or a window is there, or a window is gone. Returns whether it may take the focus. */
  done(): boolean {
    this.#hasOpened = true;
    return !this.#isLeft;
  }

  #press(event: MouseEvent): void {
    const target = event.target as Element;
    const pressed = target.closest(BUTTONS) ?? target;
    if (event.detail === 2 && !this.#pressed?.matches(MENU_LAYER)) {
      if (!this.#isMeant(pressed)) ignore(event);
      return;
    }
    this.#pressed = pressed;
    this.#begin(target.closest(MASK) !== null);
  }

  /** On a menu's entry to check, the second click would undo the first one. */
  #isMeant(pressed: Element): boolean {
    if (!pressed.matches(BUTTONS)) return !this.#hasOpened;
    return pressed === this.#pressed && !pressed.matches(TO_CHECK);
  }

  #key(event: KeyboardEvent): void {
    const { key, ctrlKey, altKey, metaKey, shiftKey, repeat } = event;
    const target = event.target as Element;
    // A held key presses a button over and over, and then the first one of whatever that has opened.
    if (key === "Enter" && repeat && target.closest(BUTTONS)) ignore(event);
    if (!isAwaited(target)) this.#begin(false);
    else if (key === "Tab" && (shiftKey || document.querySelector(`${MASK} button`))) this.#begin(true);
    else if (key === "Backspace") this.#typed = this.#typed.replace(/[^\t]$/, "");
    else if ((key === "Tab" || key.length === 1) && ctrlKey === altKey && !metaKey && !this.#isLeft) {
      this.#typed += key === "Tab" ? "\t" : key;
      ignore(event);
    }
  }

  #begin(isLeft: boolean): void {
    this.#hasOpened = false;
    this.#isLeft = isLeft;
    this.#typed = "";
  }

  #enterTyped(): void {
    if (!this.#typed || !document.activeElement?.matches("input, textarea")) return;
    const texts = this.#typed.split("\t");
    this.#typed = "";
    // Tabs lead on from the first field of what has opened, and from no other.
    void enter(this.#hasOpened ? texts : texts.slice(0, 1));
  }
}

/** Enters the first text in the field that has the focus, and each other one where Tab leads to from there. */
async function enter([text, ...others]: string[]): Promise<void> {
  await null; // the field has yet to hear of its focus; no key comes in between
  // Each letter counts by itself: some fields refuse some.
  if (document.activeElement?.matches("input:read-write, textarea:read-write"))
    for (const letter of text) document.execCommand("insertText", false, letter);
  if (others.length === 0) return;
  await pressTab();
  await enter(others);
}

async function pressTab(): Promise<void> {
  const from = document.activeElement as HTMLElement;
  const key = new KeyboardEvent("keydown", { key: "Tab", bubbles: true, cancelable: true });
  if (!from.dispatchEvent(key)) return;
  await null;
  const isNext = (stop: Element) =>
    !stop.closest("[inert]") && from.compareDocumentPosition(stop) === Node.DOCUMENT_POSITION_FOLLOWING;
  const next = tabStops(document.body).find(isNext);
  next?.focus();
  // What follows isn't meant for this field.
  if (document.activeElement === from) from.blur();
  else if (next instanceof HTMLInputElement) next.select();
}

/** Whether a key has nothing to go to yet: a window is on its way, or a mask lies over what had the focus. */
function isAwaited(target: Element): boolean {
  const isNowhere = target.matches("body, [role=dialog]");
  if (isLoadingWindow()) return isNowhere || target.closest(BUTTONS) !== null;
  return isNowhere ? document.querySelector(MASK) !== null : target.closest("[inert]") !== null;
}

function ignore(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

export const opening = new Opening();
