import { type ComponentProps, type ReactNode, useState } from "react";
import { useWhenBack } from "./useWhenBack";

/**
 * A decorative picture. Without an address, or when it fails to load, the children stand in its place, until the line is
 * back.
 */
export function PictureOr({ src, children, ...rest }: ComponentProps<"img">): ReactNode {
  const [failed, setFailed] = useState<string>();
  useWhenBack(failed !== undefined, () => setFailed(undefined));
  if (!src || src === failed) return children;
  return <img src={src} alt="" draggable={false} {...rest} onError={() => setFailed(src)} />;
}
