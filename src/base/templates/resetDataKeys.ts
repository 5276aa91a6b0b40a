import { copyPages } from "./copyPages";
import { keyAfter } from "./keyAfter";
import type { PageComponent } from "./PageComponent";
import { walkPages } from "./walkPages";

/** A copy of the pages with new automatic keys from "a" on, and the key that comes next. */
export function resetDataKeys(pages: readonly PageComponent[]): { pages: PageComponent[]; nextKey: string } {
  const copy = copyPages(pages);
  let nextKey = "a";
  walkPages(copy, (component) => {
    if (!component.key) return;
    component.key = nextKey;
    nextKey = keyAfter(nextKey);
  });
  return { pages: copy, nextKey };
}
