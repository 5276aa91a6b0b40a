import { shownContents } from "../../src/base/calculation/shownContents.ts";
import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { firstByKey, firstContents } from "../../src/base/entries/firstContents.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { derivedIn } from "../contents/joinContents.ts";
import { markersOf } from "../contents/locationOf.ts";
import type { KeyMapper, Making } from "../contents/Making.ts";
import { mergeForms } from "../contents/mergeForms.ts";
import { without } from "../contents/without.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent, LocationMarker } from "../records/FormContent.ts";
import { partnersOf } from "../store/FormTable.ts";
import type { FormAccess } from "./FormAccess.ts";
import { filledKeys, revealing } from "./Sight.ts";
import type { Succession } from "./Succession.ts";

interface Readers extends Pick<FormContent, "begunWith"> {
  /** The partners that get one each. */
  partnerIds: readonly string[];
  /** How the new document takes the place of the others; nothing where it is to stand beside them. */
  succession?: Succession;
}

/**
 * Puts together what goes into a new document: nothing that its readers don't see where it comes from. What is hidden from its
 * maker goes along only where all documents give way, so that nobody has it twice, or without its tags.
 */
export function mergeFor(
  access: FormAccess,
  sources: Form[],
  making: Making,
  { partnerIds, begunWith, succession }: Readers,
) {
  const { target, mapKey } = making;
  const shown = (keepsHidden: boolean) => shownContents(sources, { ...making, keepsHidden }, { begunWith });
  const revealed = (tags: string[], heirs: string[] = []) => {
    const isRevealed = revealing(access, sources, { templateId: target.templateId, tags }, partnerIds, heirs);
    return (key: string) => isRevealed(key, mapKey(key));
  };
  if (succession) {
    const isRevealed = revealed(Object.keys(succession.taggedBy), sources.flatMap(partnersOf));
    // Between the values of documents that give way, somebody has still to choose.
    const contents = shown(true);
    const whole = mergeForms(contents, making);
    const replacesAll = sources.every(({ formId }) => succession.replaces(formId));
    const holdsAll = (form: Form) =>
      access.restrictionOf(form).withheldKeysOf(form.content).length === 0 ||
      (replacesAll && holdsHidden(access, form, whole, making));
    if (sources.every((form) => !filledKeys(form.content).some(isRevealed) && holdsAll(form)))
      return { contents, merged: whole, givesWay: true };
  }
  const staysBehind = revealed([]);
  const contents = shown(false)
    .map((content, place) => without(access.forDevice(sources[place], content), staysBehind))
    .map(firstContents);
  return { contents, merged: mergeForms(contents, making), givesWay: false };
}

/** The places where a document was filled in, under the keys that their fields have in a new one. */
export function markersIn({ content }: Form, mapKey: KeyMapper): LocationMarker[] {
  return markersOf(content).map((marker) =>
    typeof marker?.key === "string" ? { ...marker, key: mapKey(marker.key) } : marker,
  );
}

/** Whether the new document has all that a source hides from its maker: of several hidden values, somebody else has to choose one. */
function holdsHidden(
  access: FormAccess,
  { content }: Form,
  { data, files }: Pick<FormContent, "data" | "files">,
  { origin, mapKey, isMadeOfAll }: Making,
): boolean {
  const restriction = access.restrictionUnder(content.templateId, content.tags);
  const isDerived = derivedIn(origin);
  const isLost = (key: string, stands: (newKey: string) => boolean) => {
    if (!restriction.isWithheld(key) || isDerived(key)) return false;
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
