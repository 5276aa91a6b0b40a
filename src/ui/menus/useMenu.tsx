import { type MouseEvent, type ReactNode, useState } from "react";
import { Menu } from "./Menu";
import type { MenuEntries } from "./MenuEntry";

/** What every button with a menu takes. */
export interface MenuButtonProps {
  menu?: MenuEntries;
  /** Where the menu opens: "tl-bl?" unless given. */
  menuAlign?: string;
}

type Click = (event: MouseEvent<HTMLButtonElement>) => void;

interface MenuButton {
  attributes: { onClick?: Click; "aria-haspopup"?: "menu"; "aria-expanded"?: boolean };
  /** The menu itself, while it is open: to be drawn beside the button. */
  opened: ReactNode;
}

/** Makes a button open its menu. Without one, the button keeps its own click. */
export function useMenu({ menu, menuAlign }: MenuButtonProps, onClick?: Click): MenuButton {
  const [button, setButton] = useState<Element>();
  if (!menu) return { attributes: { onClick }, opened: undefined };
  return {
    attributes: {
      onClick: (event) => {
        onClick?.(event);
        setButton(event.currentTarget);
      },
      "aria-haspopup": "menu",
      "aria-expanded": button !== undefined,
    },
    opened: button && (
      <Menu entries={menu} at={button} align={menuAlign} onClose={() => setButton(undefined)} />
    ),
  };
}
