import { useLayoutEffect, useRef } from "react";
import { app } from "../app";

/** A picture that still fails then isn't waiting for the line. */
const MOST_ATTEMPTS = 3;

/** Calls back once the server answers again, for a picture that waits for it from now on. */
export function useWhenBack(isWaiting: boolean, callback: () => void): void {
  const attempts = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new listener wouldn't hear the event that has it drawn anew
  useLayoutEffect(() => {
    if (isWaiting && attempts.current++ < MOST_ATTEMPTS) return app.once("serverback", callback);
  }, [isWaiting]);
}
