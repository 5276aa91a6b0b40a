import type { Answer } from "../../base/transfer/http";
import { nanoId } from "../../base/values/ids";

const KEY = "vexo-given-up";
const ID = "X-Write-Id";
const GIVEN_UP = "X-Given-Up";
/** A header has little room. The others are named by later requests. */
const MOST_NAMED = 100;

const awaited = new Set<string>();
let givenUp: string[] = takeFromFormerPage();

/**
 * The writes that nobody here waits for any longer, although the server may still get them: one that was held up on the
 * line would undo what was sent after it. Requests name them until one has been answered, and the server leaves them out.
 */
export const givenUpWrites = {
  begin(method: string | undefined, headers: Headers): void {
    if (givenUp.length) headers.set(GIVEN_UP, givenUp.slice(0, MOST_NAMED).join());
    if (!method || method === "GET") return;
    const id = nanoId();
    awaited.add(id);
    headers.set(ID, id);
  },

  end(headers: Headers, { status, isUnsent }: Answer): void {
    const isAnswered = status >= 200 && status < 300;
    const named = headers.get(GIVEN_UP)?.split(",") ?? [];
    if (isAnswered) givenUp = givenUp.filter((id) => !named.includes(id));
    const id = headers.get(ID);
    if (id && awaited.delete(id) && !isAnswered && !isUnsent) givenUp.push(id);
  },
};

/** Whoever loads the page anew waits no longer, either. */
function takeFromFormerPage(): string[] {
  if (!globalThis.document) return [];
  const ids = sessionStorage.getItem(KEY);
  sessionStorage.removeItem(KEY);
  addEventListener("pagehide", () => {
    const left = [...givenUp, ...awaited];
    if (left.length) sessionStorage.setItem(KEY, left.join());
  });
  return ids ? ids.split(",") : [];
}
