const stops =
  ".menu-item:not([aria-disabled=true]), .menu-content :is(input, textarea, select, button, [tabindex='0'])";

/** Moves the focus within a menu, as a key asks for. Answers whether that key moves it. */
export function moveFocus(menu: HTMLElement, key: string, inText: boolean): boolean {
  const all = [...menu.querySelectorAll<HTMLElement>(stops)];
  const now = all.findIndex((stop) => stop.contains(document.activeElement));
  const next = target(all, now, key, inText);
  next?.focus();
  return next !== undefined;
}

export function focusFirst(menu: HTMLElement): void {
  menu.querySelector<HTMLElement>(stops)?.focus({ preventScroll: true });
}

function target(all: HTMLElement[], now: number, key: string, inText: boolean): HTMLElement | undefined {
  if (key === "ArrowDown" || key === "Tab") return all[(now + 1) % all.length];
  if (key === "ArrowUp") return all.at(now < 0 ? -1 : now - 1);
  if (inText) return;
  if (key === "Home") return all[0];
  if (key === "End") return all.at(-1);
  if (key.length > 1 || key === " ") return;
  const letter = key.toLowerCase();
  const inOrder = [...all.slice(now + 1), ...all.slice(0, now + 1)];
  return inOrder.find((stop) => stop.textContent?.trim().toLowerCase().startsWith(letter));
}
