import { useEffect, useState } from "react";
import type { MenuEntries, MenuEntry } from "./MenuEntry";
import { visibleEntries } from "./visibleEntries";

/**
 * The visible entries of a menu that has just opened; none as long as they are being loaded. A menu whose entries
 * can't be loaded closes.
 */
export function useEntries(entries: MenuEntries, close: () => void): MenuEntry[] | undefined {
  const [first] = useState(() => (typeof entries === "function" ? entries() : entries));
  const [loaded, setLoaded] = useState<{ entries: MenuEntry[] | (() => MenuEntry[]) }>();
  const pressedKeys = usePressedKeys();
  const isLoading = first instanceof Promise;

  // biome-ignore lint/correctness/useExhaustiveDependencies: loaded once, however often the caller makes a new "close"
  useEffect(() => {
    if (!(first instanceof Promise)) return;
    let isOpen = true;
    first.then(
      (entries) => setLoaded({ entries }),
      (error) => {
        if (isOpen) close(); // otherwise it would close a later opening
        throw error;
      },
    );
    return () => {
      isOpen = false;
    };
  }, [first]);

  const current = isLoading ? loaded?.entries : entries;
  const now = typeof current === "function" ? current() : current;
  return now instanceof Promise || !now ? undefined : visibleEntries(now, pressedKeys);
}

/** The capital letters that have been pressed since the menu opened. */
function usePressedKeys(): readonly string[] {
  const [keys, setKeys] = useState<readonly string[]>([]);
  useEffect(() => {
    const note = ({ key }: KeyboardEvent) => /^[A-Z]$/.test(key) && setKeys((known) => [...known, key]);
    document.addEventListener("keydown", note);
    return () => document.removeEventListener("keydown", note);
  }, []);
  return keys;
}
