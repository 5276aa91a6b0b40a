import type { MenuEntries } from "../../ui/menus/MenuEntry";
import { Languages } from "./Languages";

/** By language code, whether the language is chosen. */
export type LanguageSelection = Readonly<Record<string, boolean>>;

/**
 * A menu to tick languages in. It follows the selection that `read` returns, and hands each new one to `select`
 * with every language in it.
 */
export function localeMenu(
  read: () => LanguageSelection,
  select: (next: LanguageSelection) => void,
): MenuEntries {
  return () => {
    const chosen = read();
    const selection = Object.fromEntries(Languages.records.map(({ code }) => [code, chosen[code] ?? false]));
    return Languages.records.map(({ code, name }) => ({
      text: name,
      checked: selection[code],
      keepOpen: true,
      run: () => select({ ...chosen, ...selection, [code]: !selection[code] }),
    }));
  };
}
