import { shownContents } from "../../src/base/calculation/shownContents.ts";
import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { firstByKey, firstContents } from "../../src/base/entries/firstContents.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { Template } from "../templates/Template.ts";
import type { Form, FormContent, LocationMarker } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import { partnersOf } from "./FormTable.ts";
import { derivedIn } from "./joinContents.ts";
import { markersOf } from "./locationOf.ts";
import { type KeyMapper, keyMapper, type MergeInput, madeOfAll } from "./mergeForms.ts";
import { mix, nothing } from "./mix.ts";
import { filledKeys, revealing } from "./Sight.ts";

type Making = Omit<MergeInput, "sources" | "origin"> & { origin: Template };

interface Readers extends Pick<FormContent, "tags" | "begunWith"> {
  /** The partners that get one each. */
  partnerIds: readonly string[];
  isReplacing: boolean;
}

/**
 * What goes into a new document: nothing that its readers don't see where it comes from. Documents give way with all that they
 * hold, also what is hidden from whoever does it, or not at all.
 */
export function contentsFor(
  access: FormAccess,
  sources: Form[],
  { origin, relation, target, pluck }: Making,
  { tags, partnerIds, begunWith, isReplacing }: Readers,
) {
  const mapKey = keyMapper(relation, target, pluck);
  const made = { templateId: target.templateId, tags };
  const heirs = isReplacing ? sources.flatMap(partnersOf) : [];
  const isRevealed = revealing(access, sources, made, partnerIds, heirs);
  const goesOn = (key: string) => !isRevealed(key, mapKey(key));
  const givesWay = isReplacing && sources.every(({ content }) => filledKeys(content).every(goesOn));
  const isMadeOfAll = madeOfAll({ relation, target }, mapKey);
  const making = { origin, target, mapKey, isMadeOfAll, pluck, keepsHidden: givesWay };
  const contents = shownContents(sources, making, { begunWith });
  // Between the values of documents that give way, somebody has still to choose.
  if (givesWay) return { contents, givesWay };
  // Where they stay, so do their tags.
  const staysBehind = isReplacing
    ? revealing(access, sources, { ...made, tags: [] }, partnerIds)
    : isRevealed;
  const visible = contents.map((content, place) =>
    mix(access.shown(sources[place], content), nothing, (key) => staysBehind(key, mapKey(key))),
  );
  return { contents: visible.map(firstContents), givesWay };
}

/** The places where a document was filled in, under the keys that their fields have in a new one. */
export function markersIn({ content }: Form, mapKey: KeyMapper): LocationMarker[] {
  return markersOf(content).map((marker) =>
    typeof marker?.key === "string" ? { ...marker, key: mapKey(marker.key) } : marker,
  );
}

/**
 * Whether the new document has all that a source hides from its maker. Of several hidden values, one goes on: a document with
 * another one stays, for somebody who can choose.
 */
export function holdsHidden(
  access: FormAccess,
  { content }: Form,
  { data, files }: Pick<FormContent, "data" | "files">,
  { relation, origin, target }: Making,
): boolean {
  const mapKey = keyMapper(relation, target);
  const isMadeOfAll = madeOfAll({ relation, target }, mapKey);
  const restriction = access.restrictionUnder(content.templateId, content.tags);
  const isDerived = derivedIn(origin);
  const isLost = (key: string, stands: (newKey: string) => boolean) => {
    if (!restriction.isHidden(key) || isDerived(key)) return false;
    const newKey = mapKey(key);
    return newKey === undefined || !(isInRow(newKey) || isMadeOfAll(newKey) || stands(newKey));
  };
  const values = firstByKey(data);
  const fileIds = new Set(files.map(({ fileId }) => fileId));
  return !(
    content.data.some(({ k, v }) => !isEmpty(v) && isLost(k, (newKey) => values.get(newKey) === v)) ||
    content.files.some(({ key, fileId }) => isLost(key, () => fileIds.has(fileId)))
  );
}
