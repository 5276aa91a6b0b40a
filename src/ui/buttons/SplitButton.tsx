import { Glyph } from "../Glyph";
import type { MenuEntries } from "../menus/MenuEntry";
import { Button, type ButtonProps } from "./Button";

interface SplitButtonProps extends ButtonProps {
  menu: MenuEntries;
  /** Names the part that opens the menu. */
  menuLabel?: string;
}

/** A button with an action of its own, and a menu beside it. */
export function SplitButton({ menu, menuAlign = "tr-br?", menuLabel = "More", ...rest }: SplitButtonProps) {
  return (
    <span className="split-button">
      <Button {...rest} />
      <Button
        look={rest.look}
        disabled={rest.disabled}
        menu={menu}
        menuAlign={menuAlign}
        aria-label={menuLabel}
      >
        <Glyph code="caret-down" />
      </Button>
    </span>
  );
}
