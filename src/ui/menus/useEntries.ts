import { useEffect, useState } from "react";
import { raise } from "../../base/raise";
import type { MenuEntries, MenuEntry } from "./MenuEntry";
import { visibleEntries } from "./visibleEntries";

/** The visible entries of a menu that has just opened; none as long as they are being loaded. */
export function useEntries(entries: MenuEntries): MenuEntry[] | undefined {
  const [first] = useState(() => (typeof entries === "function" ? entries() : entries));
  const [loaded, setLoaded] = useState<{ entries: MenuEntry[] | (() => MenuEntry[]) }>();
  const isLoading = first instanceof Promise;

  useEffect(() => {
    if (!(first instanceof Promise)) return;
    first
      .then((entries) => setLoaded({ entries }))
      .catch((error: Error) => {
        raise({ msg: String(error), sourceClass: "Menu", stack: error.stack });
        setLoaded({ entries: [{ text: "Not available", disabled: true }] });
      });
  }, [first]);

  const current = isLoading ? loaded?.entries : entries;
  const now = typeof current === "function" ? current() : current;
  return now instanceof Promise || !now ? undefined : visibleEntries(now);
}
