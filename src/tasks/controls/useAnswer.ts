import { type DependencyList, useEffect, useState } from "react";
import { reportFailure } from "../../base/events/reportFailure";

interface Answer<T> {
  answer?: T;
  isLoading: boolean;
}

/**
 * Asks whenever a dependency changes, and returns the answer to the last question. While that is under way, and
 * after a failure, the answer before stays. The user is told of a failure, unless `isQuiet`.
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
