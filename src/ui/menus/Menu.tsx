import { createPortal } from "react-dom";
import type { Anchor } from "../panels/useAligned";
import type { CloseReason } from "../windows/Layer";
import { LayerContext, useLayer } from "../windows/useLayer";
import type { MenuEntries } from "./MenuEntry";
import { MenuList } from "./MenuList";

export interface MenuProps {
  entries: MenuEntries;
  /** What the menu opens at: an element, or the event of a click. */
  at: Anchor;
  align?: string;
  label?: string;
  className?: string;
  onClose: (reason: CloseReason) => void;
}

/** A menu, open as long as it is drawn. The press that closes it reaches nothing behind it. */
export function Menu({ at, align, onClose, ...rest }: MenuProps) {
  const { layer, ref } = useLayer({
    close: onClose,
    takesFocus: true,
    opener: at instanceof Element ? at : undefined,
  });
  return createPortal(
    <LayerContext value={layer}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard closes it by Escape */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the same */}
      <div
        ref={ref}
        className="menu-layer"
        onClick={({ target, currentTarget }) => target === currentTarget && onClose("outside")}
        onContextMenu={(event) => {
          event.preventDefault();
          if (event.target === event.currentTarget) onClose("outside");
        }}
      >
        <MenuList at={at} align={align} close={() => onClose("button")} {...rest} />
      </div>
    </LayerContext>,
    document.body,
  );
}
