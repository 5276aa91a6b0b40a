import { idsIn, type KnownId } from "../../src/base/templates/movedKeys.ts";
import type { Template } from "../records/Template.ts";

/** What the components of a new design were known by, also those that had been taken out and have come back. */
export function idsBefore(before: Template, { pages }: Template): KnownId[] {
  const had = idsIn(before.pages);
  const [known, present] = [had, idsIn(pages)].map((ids) => new Set(ids.map(({ itemId }) => itemId)));
  const isBack = ({ itemId }: KnownId) => present.has(itemId) && !known.has(itemId);
  return [...(before.goneFields ?? []).filter(isBack), ...had];
}

/** What a new design lacks. A designer can have cut it, to paste it another day: what names it goes on to wait. */
export function fieldsGone(before: Template, { pages }: Template): KnownId[] {
  const present = new Set(idsIn(pages).map(({ itemId }) => itemId));
  return [...(before.goneFields ?? []), ...idsIn(before.pages)].filter(({ itemId }) => !present.has(itemId));
}
