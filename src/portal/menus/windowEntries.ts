import type { Icon } from "../../ui/icons";
import type { MenuItem } from "../../ui/menus/MenuEntry";
import type { AnyController } from "../../ui/screens";
import type { Alias, Inputs } from "../../ui/screens/directory";

/** The screens that take no inputs. */
type PlainAlias = { [A in Alias]: Inputs<A> extends undefined ? A : never }[Alias];

/** Returns the function that makes entries which open a window over the opener, for those who may use it. */
export function windowEntries(opener: AnyController) {
  return (text: string, glyph: Icon, alias: PlainAlias, isOffered: unknown): MenuItem => ({
    text,
    glyph,
    hidden: !isOffered,
    run: () => opener.open(alias),
  });
}
