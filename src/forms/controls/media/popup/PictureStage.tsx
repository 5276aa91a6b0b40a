import { observer } from "mobx-react-lite";
import { type PointerEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { classNames } from "../../../../ui/classNames";
import { watchPress } from "../../../../ui/gestures/watchPress";
import type { PictureZoom } from "./PictureZoom";

interface PictureStageProps {
  zoom: PictureZoom;
  /** Fingers enlarge and move the picture. */
  canZoom: boolean;
  /** A press beside the picture. */
  close: () => void;
  children: ReactNode;
}

/** Shows a picture as large as there is room. */
export const PictureStage = observer(({ zoom, canZoom, close, children }: PictureStageProps) => {
  const stage = useRef<HTMLDivElement>(null);
  const wasPressedBeside = useRef(false);

  useLayoutEffect(() => {
    const { current } = stage;
    if (!current) return;
    const measure = () => {
      zoom.stage = { width: current.clientWidth, height: current.clientHeight };
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, [zoom]);

  useEffect(() => keepStill(stage.current!), []);

  useEffect(() => {
    if (canZoom && stage.current) return followFingers(stage.current, zoom);
  }, [zoom, canZoom]);

  const isBeside = ({ target, currentTarget }: Pick<PointerEvent, "target" | "currentTarget">) =>
    target === currentTarget;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for pointers only; the toolbar and Escape close it, too
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      ref={stage}
      className={classNames("vexo-popup_body media-stage", canZoom && "zoomable")}
      onPointerDown={(event) => {
        wasPressedBeside.current = isBeside(event);
      }}
      // A stroke that ends beside the picture is no press there.
      onClick={(event) => {
        if (wasPressedBeside.current && isBeside(event)) close();
      }}
    >
      {zoom.stage.width > 0 && (
        <div className={classNames("media-picture", zoom.isSettling && "settling")} style={{ ...zoom.place }}>
          {children}
        </div>
      )}
    </div>
  );
});

/** Else the browser takes a fast swipe for scrolling, and the next tap only stops that. Long texts scroll. */
function keepStill(stage: HTMLElement): () => void {
  const prevent = (event: TouchEvent) => {
    if (!(event.target instanceof HTMLTextAreaElement)) event.preventDefault();
  };
  stage.addEventListener("touchmove", prevent, { passive: false });
  return () => stage.removeEventListener("touchmove", prevent);
}

/** A mouse draws or clicks: it moves nothing. */
function followFingers(stage: HTMLElement, zoom: PictureZoom): () => void {
  let before = { byX: 0, byY: 0 };
  const end = () => {
    before = { byX: 0, byY: 0 };
    zoom.settle();
  };
  return watchPress(stage, {
    drag({ byX, byY, event }) {
      if (event.pointerType !== "mouse") zoom.drag(byX - before.byX, byY - before.byY);
      before = { byX, byY };
    },
    pinch({ scale, x, y }) {
      const { left, top } = stage.getBoundingClientRect();
      zoom.pinch({ scale, x: x - left, y: y - top });
    },
    end,
    cancel: end,
  });
}
