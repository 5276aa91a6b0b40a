/*
 * Shows call participants as large tiles and as small thumbnails. The media elements come from
 * outside React, in the participant's `tracks`, and `Holder` puts them into the page. An element
 * can sit in one place only, so a thumbnail doesn't hold the video but paints its frames on a
 * canvas. Both components are observers and follow the participant's tracks and flags.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useRef, useState } from "react";
import { clock, type Timer } from "../../base/dates/clock";
import { classNames } from "../../ui/classNames";
import { Glyph } from "../../ui/Glyph";
import { useSize } from "../views/useSize";
import type { CallParticipant } from "./CallParticipant";
import { coverBox, PARTICIPANT_RATIO, pictureSize } from "./tileGeometry";

/**
 * Serves both as the style and as the canvas's own size, so that one painted pixel is one CSS
 * pixel.
 */
const thumbnail = { width: 142, height: 80 };
const PAINT_EVERY = 20;

/** A participant's camera or screen. Hidden, it still plays the voice. */
export const Tile = observer(({ participant, hidden }: { participant: CallParticipant; hidden: boolean }) => {
  const { tracks, activeView, participantName } = participant;
  const tile = useRef<HTMLElement>(null);
  // The tile takes the shape of a shared screen only while that is in view. Otherwise, and until
  // the video knows its size, the participants' common ratio applies.
  const screenRatio = useRatio(activeView === "screenshare" ? tracks.get("screenshare") : undefined);
  const size = pictureSize(screenRatio ?? PARTICIPANT_RATIO, useSize(tile));
  return (
    <figure ref={tile} className="vexo-videocall-tile" hidden={hidden}>
      <div className={classNames("picture", participant.dominant && "-dominant")} style={size}>
        <Holder
          element={tracks.get("video")}
          hidden={activeView !== "video"}
          isMirror={participant.isLocal}
        />
        <Holder element={tracks.get("screenshare")} hidden={activeView !== "screenshare"} />
        <Holder element={tracks.get("audio")} hidden />
        {activeView === "background" && <span className="initials">{participant.participantInitials}</span>}
        <Label text={participantName} isMuted={!participant.audioEnabled} />
      </div>
    </figure>
  );
});

/** A small copy of the camera's picture, painted from the element that the tile plays. */
export const Thumbnail = observer(({ participant }: { participant: CallParticipant }) => {
  const { cameraEnabled, participantInitials } = participant;
  const canvas = useRef<HTMLCanvasElement>(null);
  // Undefined while the camera is off, so the effect's cleanup ends the painting when the canvas
  // goes. Switched on again, it paints on the new canvas.
  const video = cameraEnabled ? participant.tracks.get("video") : undefined;
  useEffect(() => {
    if (video instanceof HTMLVideoElement && canvas.current) return keepPainting(video, canvas.current);
  }, [video]);
  return (
    <div
      className={classNames("picture vexo-videocall-subview", participant.dominant && "-dominant")}
      style={thumbnail}
      data-tip={participant.participantName}
    >
      {cameraEnabled ? (
        <canvas ref={canvas} {...thumbnail} />
      ) : (
        <span className="initials">{participantInitials}</span>
      )}
      <Label text={cameraEnabled ? participantInitials : ""} isMuted={!participant.audioEnabled} />
    </div>
  );
});

/** A place for an element of the service. */
function Holder({
  element,
  hidden,
  isMirror,
}: {
  element?: HTMLMediaElement;
  hidden: boolean;
  isMirror?: boolean;
}) {
  const holder = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // React renders the div empty and never touches its content, so the element can be exchanged
    // by hand. Without an element the holder is emptied.
    holder.current?.replaceChildren(...(element ? [element] : []));
    // Browsers start nothing by themselves that is out of sight. It fails when the track goes meanwhile.
    element?.play().catch(() => undefined);
  }, [element]);
  return <div ref={holder} className={classNames("holder", isMirror && "mirror")} hidden={hidden} />;
}

function Label({ text, isMuted }: { text: string; isMuted: boolean }) {
  // An empty label would still show as a box, so nothing is rendered when there is neither text
  // nor a muted microphone.
  if (!text && !isMuted) return null;
  return (
    <span className="label">
      {isMuted && (
        <span role="img" aria-label="Muted">
          <Glyph code="microphone-slash" />
        </span>
      )}
      {text}
    </span>
  );
}

/** Width to height of a video, once it has a size. */
function useRatio(video: HTMLMediaElement | undefined): number | undefined {
  const [ratio, setRatio] = useState<number>();
  useEffect(() => {
    if (!(video instanceof HTMLVideoElement)) return;
    // Before the size is known this is 0 / 0, NaN, which becomes undefined. A picture of 1600 by
    // 900 gives about 1.78.
    const measure = () => setRatio(video.videoWidth / video.videoHeight || undefined);
    measure();
    video.addEventListener("resize", measure);
    return () => video.removeEventListener("resize", measure);
  }, [video]);
  // The state keeps the last ratio after the video has gone; this keeps it from being used.
  return video && ratio;
}

/** Paints as long as the video plays. Returns the function that ends it. */
function keepPainting(video: HTMLVideoElement, canvas: HTMLCanvasElement): () => void {
  let timer: Timer | undefined;
  const paint = () => {
    // "playing" may come while a timer is pending. Without this, each such event would start one
    // more loop.
    clock.clearTimeout(timer);
    const { videoWidth: width, videoHeight: height } = video;
    if (width && height) canvas.getContext("2d")?.drawImage(video, ...coverBox({ width, height }, canvas));
    // A paused or ended video stops the loop, and the next "playing" event starts it again.
    if (!video.paused && !video.ended) timer = clock.setTimeout(paint, PAINT_EVERY);
  };
  paint();
  video.addEventListener("playing", paint);
  return () => {
    clock.clearTimeout(timer);
    video.removeEventListener("playing", paint);
  };
}
