import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import { unsavedWork } from "../../base/page/unsavedWork";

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

/** As long as an editor holds changes, reports them to the page around, and has users asked before it goes with its tab. */
export function useUnsavedProgress(hasChanges: boolean): void {
  const { setHasUnsavedProgress } = useContext(UnsavedProgressContext);
  useEffect(() => {
    if (!hasChanges) return;
    setHasUnsavedProgress(true);
    const endCheck = unsavedWork.check(() => true);
    return () => {
      setHasUnsavedProgress(false);
      endCheck();
    };
  }, [hasChanges, setHasUnsavedProgress]);
}
