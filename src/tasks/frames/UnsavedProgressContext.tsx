import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";

/** How an open editor reports to the settings page that it holds changes. */
export const UnsavedProgressContext = createContext({
  hasUnsavedProgress: false,
  setHasUnsavedProgress: (_has: boolean) => {},
});

export function UnsavedProgressProvider({ children }: { children: ReactNode }) {
  const [hasUnsavedProgress, setHasUnsavedProgress] = useState(false);
  const progress = useMemo(() => ({ hasUnsavedProgress, setHasUnsavedProgress }), [hasUnsavedProgress]);
  return <UnsavedProgressContext value={progress}>{children}</UnsavedProgressContext>;
}

/** As long as an editor holds changes, reports them to the page around, and has the browser ask before it closes. */
export function useUnsavedProgress(hasChanges: boolean): void {
  const { setHasUnsavedProgress } = useContext(UnsavedProgressContext);
  useEffect(() => {
    if (!hasChanges) return;
    const ask = (event: Event) => event.preventDefault();
    setHasUnsavedProgress(true);
    addEventListener("beforeunload", ask);
    return () => {
      setHasUnsavedProgress(false);
      removeEventListener("beforeunload", ask);
    };
  }, [hasChanges, setHasUnsavedProgress]);
}
