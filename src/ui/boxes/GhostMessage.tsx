import { observer } from "mobx-react-lite";
import { useLayoutEffect, useState } from "react";
import { createPortal } from "react-dom";
import { Delay } from "../../base/dates/Delay";
import { Glyph } from "../Glyph";
import { Markup } from "../Markup";
import { pageSize } from "../pageSize";
import { watchBoxes } from "../panels/watchBoxes";
import { openWindows } from "../screens/openWindows";
import "./ghostmsg.css";
import { notice } from "./notice";

/** Draws the short message, in an element of its own above everything. */
export const GhostMessage = observer(() => {
  const [place] = useState(() => document.createElement("div"));
  useLayoutEffect(() => {
    place.id = "ghostmsg";
    place.role = "status";
    document.body.prepend(place);
    return () => place.remove();
  }, [place]);

  const { message, fading, subject } = notice;
  const [block, setBlock] = useState<HTMLElement | null>(null);
  const windows = openWindows.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another message has another size, a window other buttons
  useLayoutEffect(
    () => (block ? keepPlaced(block, subject, message?.stays) : undefined),
    [block, subject, message, windows],
  );
  if (!message) return null;
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: it goes by itself, or has a button; a click anywhere does the same
    // biome-ignore lint/a11y/noStaticElementInteractions: the same
    <div
      ref={setBlock}
      className={fading ? "ghostmsg fading" : "ghostmsg"}
      onMouseDown={(event) => event.preventDefault()} // whoever is typing keeps the focus
      onClick={() => notice.fade()}
    >
      {message.glyph && <Glyph className="glyph" code={message.glyph} />}
      <Markup>{message.markup}</Markup>
      {message.stays && (
        <button type="button" className="ghostmsg-close" aria-label="Close Message">
          <Glyph code="xmark" />
        </button>
      )}
    </div>,
    place,
  );
});

const SPACE = 16;
/** What users need next: the fields to correct, the button that goes on, how far a transfer is, and what a box says. */
const NEEDED = ".invalid-field, .vexo-button-contained-primary, .progress, .message-box";

/** Places the message anew whenever the page has come to rest. Returns the function that ends this. */
function keepPlaced(block: HTMLElement, subject: Element | undefined, stays = false): () => void {
  const rest = new Delay();
  const place = () => {
    block.style.marginTop = `${freestTop(block.offsetHeight, subject, stays)}px`;
  };
  place();
  const end = watchBoxes(subject ? [block, subject] : [block], () => rest.start(place, 100));
  return () => {
    end();
    rest.cancel();
  };
}

/** In the middle, or further down or at the top, where the message covers less of what is needed. One that stays leaves the middle. */
function freestTop(height: number, subject: Element | undefined, stays: boolean): number {
  const room = pageSize.height;
  const needed = Array.from(document.querySelectorAll(NEEDED)).filter((one) => !one.closest("[inert]"));
  const covered = (top: number) => {
    const lies = (element: Element) => {
      const box = element.getBoundingClientRect();
      return box.height > 0 && box.top < top + height && box.bottom > top;
    };
    return needed.filter(lies).length + (subject && lies(subject) ? needed.length + 1 : 0);
  };
  const tops = [...(stays ? [] : [(room - height) / 2]), room - height - SPACE, SPACE];
  return tops.reduce((best, top) => (covered(top) < covered(best) ? top : best));
}
