const stops = [
  "button.menu-item:not([aria-disabled=true])",
  ".menu-item > .file-input:enabled",
  ".menu-content :is(input, textarea, select, button, [tabindex='0']):not([tabindex='-1'])",
].join();

type Key = Pick<KeyboardEvent, "key" | "shiftKey">;

/** Moves the focus within a menu, as a key asks for. Returns whether that key moves it. */
export function moveFocus(menu: HTMLElement, key: Key, inText: boolean): boolean {
  const all = [...menu.querySelectorAll<HTMLElement>(stops)];
  const now = all.findIndex((stop) => stop.contains(document.activeElement));
  const next = target(all, now, key, inText);
  if (next) focusStop(next);
  return next !== undefined;
}

export function focusFirst(menu: HTMLElement): void {
  const first = menu.querySelector<HTMLElement>(stops);
  if (first) focusStop(first, { preventScroll: true });
}

/** What is typed next takes the place of what a field holds, as after Tab anywhere else. */
function focusStop(stop: HTMLElement, options?: FocusOptions): void {
  stop.focus(options);
  if (stop instanceof HTMLInputElement) stop.select();
}

function target(
  all: HTMLElement[],
  now: number,
  { key, shiftKey }: Key,
  inText: boolean,
): HTMLElement | undefined {
  if (key === "ArrowUp" || (key === "Tab" && shiftKey)) return all.at(now < 0 ? -1 : now - 1);
  if (key === "ArrowDown" || key === "Tab") return all[(now + 1) % all.length];
  if (inText) return;
  if (key === "Home") return all[0];
  if (key === "End") return all.at(-1);
  if (key.length > 1 || key === " ") return;
  const letter = key.toLowerCase();
  const inOrder = [...all.slice(now + 1), ...all.slice(0, now + 1)];
  return inOrder.find((stop) => textOf(stop).toLowerCase().startsWith(letter));
}

/** What an entry says, without its icons: they are characters, too. */
function textOf(stop: HTMLElement): string {
  return stop.closest(".menu-item")?.querySelector(".menu-text")?.textContent?.trim() ?? "";
}
