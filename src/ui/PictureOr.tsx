import { type ComponentProps, type ReactNode, useState } from "react";

/** A decorative picture. Without an address, or when it fails to load, the children stand in its place. */
export function PictureOr({ src, children, ...rest }: ComponentProps<"img">): ReactNode {
  const [failed, setFailed] = useState<string>();
  if (!src || src === failed) return children;
  return <img src={src} alt="" draggable={false} {...rest} onError={() => setFailed(src)} />;
}
