import { type CSSProperties, type MouseEvent, type ReactNode, useEffect } from "react";
import { FloatingPanel } from "../panels/FloatingPanel";
import type { Alignment, Anchor } from "../panels/useAligned";
import { afterLayout, onNewRoom } from "../panels/watchBoxes";
import { isIOS } from "./device";
import type { PickerField } from "./PickerField";

interface PickerPanelProps extends Pick<Alignment, "keepsClear" | "typed"> {
  field: PickerField;
  /** What the panel stands at, when not at the field. */
  at?: Anchor;
  label?: string;
  className?: string;
  style?: CSSProperties;
  children: ReactNode;
}

/** What a field opens to pick its value. The focus stays in the field. */
export function PickerPanel({ field, at, children, ...rest }: PickerPanelProps) {
  const box = at ?? field.element?.querySelector(".field-box") ?? field.element;
  useEffect(() => closeOnScroll(field), [field]);
  if (!box) return null;
  return (
    <FloatingPanel
      at={box}
      align={field.pickerAlign}
      matchWidth={field.matchFieldWidth}
      onClose={() => field.collapse()}
      {...rest}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus where it is */}
      <div className="picker" onMouseDown={keepFocus}>
        {children}
      </div>
    </FloatingPanel>
  );
}

function keepFocus(event: MouseEvent): void {
  if (!(event.target as Element).closest("input, select, textarea")) event.preventDefault();
}

/**
 * When the page moves away under an open picker, it closes. iOS scrolls by itself to show the field, and a pick can
 * make the page shorter, which moves it a little.
 */
function closeOnScroll(field: PickerField): () => void {
  const end = new AbortController();
  const { signal } = end;
  const boxNow = () => field.element?.getBoundingClientRect() ?? new DOMRect();
  let start = boxNow();
  let isLaidOut = true;
  const settle = () => {
    start = boxNow();
    isLaidOut = true;
  };
  const scrolled = ({ target }: Event) => {
    if (isIOS || !isLaidOut || !(target instanceof Node) || !target.contains(field.element ?? null)) return;
    const { left, top, height } = boxNow();
    if (Math.hypot(left - start.left, top - start.top) > height) field.collapse();
  };
  // The whole page is laid out anew.
  const resized = () => {
    isLaidOut = false;
    afterLayout(settle);
  };
  // The focus that opened the picker may have scrolled the field into view: that event comes before the next frame.
  requestAnimationFrame(() => {
    settle();
    window.addEventListener("scroll", scrolled, { capture: true, signal });
  });
  const endRoom = onNewRoom(resized);
  return () => {
    endRoom();
    end.abort();
  };
}
