const BUTTONS = "button, a, [role=button], [role=menuitem], [role=option]";

/**
 * Lets each press of Enter count once, for the button that it began at. While the key is held, browsers press that button
 * over and over, and then the first one of whatever it has opened.
 */
export function pressOnce(): void {
  const ignoreHeld = (event: KeyboardEvent) => {
    const isHeld = event.key === "Enter" && event.repeat;
    if (!isHeld || !(event.target instanceof Element) || !event.target.closest(BUTTONS)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener("keydown", ignoreHeld, { capture: true });
}
