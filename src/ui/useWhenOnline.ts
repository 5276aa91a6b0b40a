import { useLayoutEffect } from "react";

/** Calls back once the line is there again, for something that waits for it from now on. */
export function useWhenOnline(isWaiting: boolean, callback: () => void): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new listener wouldn't hear the event that has it drawn anew
  useLayoutEffect(() => {
    if (isWaiting) addEventListener("online", callback);
    return () => removeEventListener("online", callback);
  }, [isWaiting]);
}
