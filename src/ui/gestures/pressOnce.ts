const TO_CHECK = "[role=menuitemcheckbox]";
const BUTTONS = `button, a, [role=button], [role=menuitem], [role=option], ${TO_CHECK}`;
/** Lies over the page while a menu is open. */
const MENU_LAYER = ".menu-layer";

/**
 * Lets each press of Enter, and each double click, count for the button that it began at only. A held key presses that button
 * over and over, and then the first one of whatever it has opened. The second click of a double click meets what the first one
 * has brought there, such as the next row's button where that has removed a row; it counts where the first one has only closed
 * a menu. On a menu's entry to check, it would undo the first one.
 */
export function pressOnce(): void {
  let clicked: Element | null = null;
  const ignoreHeld = (event: KeyboardEvent) => {
    const isHeld = event.key === "Enter" && event.repeat;
    if (isHeld && buttonOf(event)) ignore(event);
  };
  const ignoreNext = (event: MouseEvent) => {
    const button = buttonOf(event);
    const isSecond = event.detail === 2 && !clicked?.matches(MENU_LAYER);
    if (isSecond && button && (button !== clicked || button.matches(TO_CHECK))) ignore(event);
    else clicked = button ?? (event.target as Element);
  };
  document.addEventListener("keydown", ignoreHeld, { capture: true });
  document.addEventListener("click", ignoreNext, { capture: true });
}

function buttonOf({ target }: Event): Element | null {
  return target instanceof Element ? target.closest(BUTTONS) : null;
}

function ignore(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
