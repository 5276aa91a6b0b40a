import { clock } from "../../base/dates/clock";

const stops = [
  "button.menu-item:not([aria-disabled=true])",
  ".menu-item > .file-input:enabled",
  ".menu-content :is(input, textarea, select, button, [tabindex='0']):not([tabindex='-1'])",
].join();

type Key = Pick<KeyboardEvent, "key" | "shiftKey">;

/** Letters that follow each other this quickly, in milliseconds, begin one name. */
const WORD_PAUSE = 1000;

/** What has been typed in a menu to find an entry, and when. */
export interface TypedName {
  text: string;
  at: number;
}

/** Moves the focus within a menu, as a key asks for. Returns whether that key moves it. */
export function moveFocus(menu: HTMLElement, key: Key, inText: boolean, typed: TypedName): boolean {
  const all = [...menu.querySelectorAll<HTMLElement>(stops)];
  const now = all.findIndex((stop) => stop.contains(document.activeElement));
  const next = target(all, now, key, inText) ?? (inText ? undefined : named(all, now, key, typed));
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
}

/** The entry whose name begins with what is typed. The same letter again leads to the next one. */
function named(all: HTMLElement[], now: number, { key }: Key, typed: TypedName): HTMLElement | undefined {
  const letter = key.toLowerCase();
  const isNew = clock.now() - typed.at > WORD_PAUSE || typed.text === letter;
  if (key.length > 1 || (key === " " && isNew)) return;
  Object.assign(typed, { text: isNew ? letter : typed.text + letter, at: clock.now() });
  const from = isNew ? now + 1 : Math.max(now, 0);
  const inOrder = [...all.slice(from), ...all.slice(0, from)];
  return inOrder.find((stop) => textOf(stop).toLowerCase().startsWith(typed.text));
}

/** What an entry says, without its icons: they are characters, too. */
function textOf(stop: HTMLElement): string {
  return stop.closest(".menu-item")?.querySelector(".menu-text")?.textContent?.trim() ?? "";
}
