import { type ComponentProps, type ReactNode, useLayoutEffect, useState } from "react";

/**
 * A decorative picture. Without an address, or when it fails to load, the children stand in its place, until the line is
 * back.
 */
export function PictureOr({ src, children, ...rest }: ComponentProps<"img">): ReactNode {
  const [failed, setFailed] = useState<string>();
  useLayoutEffect(() => {
    const tryAgain = () => setFailed(undefined);
    if (failed) addEventListener("online", tryAgain);
    return () => removeEventListener("online", tryAgain);
  }, [failed]);
  if (!src || src === failed) return children;
  return <img src={src} alt="" draggable={false} {...rest} onError={() => setFailed(src)} />;
}
