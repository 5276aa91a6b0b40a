import { useContext, useEffect, useState } from "react";
import { ShownContext } from "../layouts/Cards";

/**
 * Whether the code of what is to be drawn here is missing, as its line broke, and the function that says so. With the
 * user's next press, or when its place is shown again, it no longer counts as missing: time to ask for it once more.
 */
export function useMissingCode(): [isMissing: boolean, setMissing: (isMissing: boolean) => void] {
  const [isMissing, setMissing] = useState(false);
  const isShown = useContext(ShownContext);

  useEffect(() => {
    if (!isMissing) return;
    const askAgain = () => setMissing(false);
    if (!isShown) return askAgain; // runs once this changes
    window.addEventListener("click", askAgain);
    return () => window.removeEventListener("click", askAgain);
  }, [isMissing, isShown]);

  return [isMissing, setMissing];
}
