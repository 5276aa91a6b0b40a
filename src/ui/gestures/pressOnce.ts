const TO_CHECK = "[role=menuitemcheckbox]";
const BUTTONS = `button, a, [role=button], [role=menuitem], [role=option], ${TO_CHECK}`;

/**
 * Lets each press of Enter, and each double click, count for the button that it began at only. While the key is held,
 * browsers press that button over and over, and then the first one of whatever it has opened. The second click of a double
 * click meets what the first one has brought there: the button of the next row, where that has removed a row, or one that
 * takes away the value of a cell that has opened. On a menu's entry to check, it would undo the first one.
 */
export function pressOnce(): void {
  let clicked: Element | null = null;
  const ignoreHeld = (event: KeyboardEvent) => {
    const isHeld = event.key === "Enter" && event.repeat;
    if (isHeld && buttonOf(event)) ignore(event);
  };
  const ignoreNext = (event: MouseEvent) => {
    const button = buttonOf(event);
    if (event.detail === 2 && button && (button !== clicked || button.matches(TO_CHECK))) ignore(event);
    else clicked = button;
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
