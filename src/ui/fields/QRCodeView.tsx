/*
 * Registers how a QR code field is drawn: its box, and in it an image made from the field's text.
 * A change of text starts a delay, then an asynchronous encoding whose result goes into state and
 * is drawn as one SVG path. The colour bypasses this, so changing it encodes nothing.
 */
import { useEffect, useState } from "react";
import { clock } from "../../base/dates/clock";
import { encodeQRCode, type QRCodeImage } from "../../platform/encodeQRCode";
import { classNames } from "../classNames";
import { boxStyle } from "../components/boxStyle";
import { drawComponents } from "../components/ComponentView";
import { QRCode } from "./QRCode";

drawComponents(QRCode, (field) => (
  <div
    ref={field.drawnAs}
    className={classNames("vexo-qrcode", field.cls)}
    style={boxStyle(field)}
    data-tip={field.tooltip}
  >
    <Code text={field.text} color={field.color} />
  </div>
));

/** Drawn a moment after the last change: a burst of changes costs one drawing. */
function Code({ text, color }: { text: string; color: string }) {
  // Undefined stands for an empty text and for the time before the first result. After a change,
  // the previous image stays until the next one is ready.
  const [image, setImage] = useState<QRCodeImage | "too long">();
  useEffect(() => {
    // Clearing the timer can't stop an encoding that has begun: without this flag, a late result
    // for an old text could replace the newer one.
    let isWanted = true;
    const draw = async () => {
      const next = text ? await encodeQRCode(text).catch(tooLong) : undefined;
      if (isWanted) setImage(next);
    };
    const timer = clock.setTimeout(draw, 100);
    return () => {
      isWanted = false;
      clock.clearTimeout(timer);
    };
  }, [text]);

  if (image === "too long") return <p>Too long for a QR code</p>;
  if (!image) return null;
  return (
    <svg
      role="img"
      aria-label={image.text}
      className="vexo-qrcode_field"
      viewBox={`0 0 ${image.size} ${image.size}`}
      shapeRendering="crispEdges"
      fill={color}
    >
      <path d={image.path} />
    </svg>
  );
}

function tooLong(error: unknown): "too long" {
  if (error instanceof RangeError) return "too long";
  throw error;
}
