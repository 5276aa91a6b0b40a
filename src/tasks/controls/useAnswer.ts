import { type DependencyList, useEffect, useState } from "react";
import { reportFailure } from "../../base/events/reportFailure";

interface Answer<T> {
  answer?: T;
  isLoading: boolean;
}

/**
 * Sends a request whenever a dependency changes, and returns the answer to the latest. While that request is under
 * way, and after a failure, the answer before stays. A failure is reported, unless `isQuiet`.
 */
export function useAnswer<T>(
  ask: () => Promise<T>,
  dependencies: DependencyList,
  { isQuiet = false } = {},
): Answer<T> {
  const [answer, setAnswer] = useState<T>();
  const [isLoading, setIsLoading] = useState(true);
  useEffect(
    () => {
      let isLatest = true;
      setIsLoading(true);
      void ask()
        .then((given) => isLatest && setAnswer(given))
        .catch((error) => isQuiet || reportFailure(error))
        .finally(() => isLatest && setIsLoading(false));
      return () => {
        isLatest = false;
      };
    },
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names them
    dependencies,
  );
  return { answer, isLoading };
}
