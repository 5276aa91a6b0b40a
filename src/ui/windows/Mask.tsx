import CircularProgress from "@mui/material/CircularProgress";
import { observer } from "mobx-react-lite";
import { useContext, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { Delay } from "../../base/dates/Delay";
import { awaitedRequests } from "../../base/transfer/awaitedRequests";
import { Button } from "../buttons/Button";
import { ShownContext } from "../layouts/Cards";
import { watchBoxes } from "../panels/watchBoxes";
import "./mask.css";
import { useLayer } from "./useLayer";

/** Whoever waits longer for the server, in milliseconds, can call it off. */
const PATIENCE = 3000;

interface MaskProps {
  /** Without a text, there is no mask. */
  text?: string;
  /** The mask covers the element before it, in place of the one that it stands in. */
  beside?: boolean;
  /** Lies over the modal windows that are open, too. */
  overWindows?: boolean;
}

/**
 * Masks the element that it stands in: nothing there can be reached as long as there is a text. It lies over the whole
 * page, and goes with a card that is hidden.
 */
export function Mask({ text, beside, overWindows }: MaskProps) {
  const [covered, cover] = useState<Element | null>(null);
  const place = useRef<HTMLSpanElement>(null);
  const shown = useContext(ShownContext) && text !== undefined;
  useLayoutEffect(() => {
    const { previousElementSibling, parentElement } = place.current ?? {};
    cover((shown && (beside ? previousElementSibling : parentElement)) || null);
  }, [shown, beside]);
  return (
    <span ref={place} hidden>
      {covered && shown && (
        <Cover key={String(overWindows)} element={covered} text={text} overWindows={overWindows} />
      )}
    </span>
  );
}

function Cover({ element, text, overWindows }: { element: Element; text: string; overWindows?: boolean }) {
  const { ref } = useLayer({ covers: element, overWindows });
  useLayoutEffect(() => {
    const follow = () => {
      const { left, top, width, height } = element.getBoundingClientRect();
      Object.assign(ref.current?.style ?? {}, {
        left: `${left}px`,
        top: `${top}px`,
        width: `${width}px`,
        height: `${height}px`,
        display: width && height ? "" : "none",
      });
    };
    follow();
    return watchBoxes([element], follow);
  }, [element, ref]);
  return createPortal(
    <div ref={ref} className="mask" role="status">
      <div className="mask-text">
        <CircularProgress size={20} aria-hidden />
        {text}
        <CancelButton />
      </div>
    </div>,
    document.body,
  );
}

const CancelButton = observer(() => {
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    const patience = new Delay();
    patience.start(() => setIsLong(true), PATIENCE);
    return () => patience.cancel();
  }, []);
  return isLong && awaitedRequests.isAny && <Button onClick={awaitedRequests.breakOff}>Cancel</Button>;
});
