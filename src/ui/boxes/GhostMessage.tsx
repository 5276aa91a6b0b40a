import { observer } from "mobx-react-lite";
import { useLayoutEffect, useState } from "react";
import { createPortal } from "react-dom";
import { Glyph } from "../Glyph";
import { Markup } from "../Markup";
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

  const { message, fading } = notice;
  if (!message) return null;
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: it goes by itself; a click only hurries it
    // biome-ignore lint/a11y/noStaticElementInteractions: the same
    <div className={fading ? "ghostmsg fading" : "ghostmsg"} onClick={() => notice.fade()}>
      {message.glyph && <Glyph className="glyph" code={message.glyph} />}
      <Markup>{message.markup}</Markup>
    </div>,
    place,
  );
});
