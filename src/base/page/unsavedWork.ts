import { clock } from "../dates/clock";
import { askBeforeLeaving } from "./askBeforeLeaving";

/** The name of a lock that each tab holds for as long as it lives: so it is known how many there are. */
const TAB = "vexo-tab";
const QUESTION = "unsaved?";
/** In milliseconds, for a tab that hangs. */
const PATIENCE = 2000;

const checks = new Set<() => boolean>();
const otherTabs = globalThis.document && new BroadcastChannel("UnsavedWork");

/** What people have entered in this tab without saving it. It ends with the page, and in all tabs with the session. */
export const unsavedWork = {
  /** Returns how to end the check. */
  check(hasUnsaved: () => boolean): () => void {
    checks.add(hasUnsaved);
    return () => void checks.delete(hasUnsaved);
  },

  async isInOtherTab(): Promise<boolean> {
    if (!otherTabs) return false;
    const { held = [] } = (await navigator.locks?.query()) ?? {};
    let awaited = held.filter(({ name }) => name === TAB).length - 1;
    if (awaited < 1) return false;
    const answered = new AbortController();
    return new Promise<boolean>((resolve) => {
      clock.setTimeout(() => resolve(false), PATIENCE);
      const hear = ({ data }: MessageEvent) => {
        if (data === QUESTION) return;
        awaited -= 1;
        if (data || !awaited) resolve(data);
      };
      otherTabs.addEventListener("message", hear, answered);
      otherTabs.postMessage(QUESTION);
    }).finally(() => answered.abort());
  },
};

const isAny = () => [...checks].some((hasUnsaved) => hasUnsaved());
askBeforeLeaving(isAny);
otherTabs?.addEventListener("message", ({ data }) => data === QUESTION && otherTabs.postMessage(isAny()));
if (otherTabs) void navigator.locks?.request(TAB, { mode: "shared" }, () => new Promise(() => undefined));
