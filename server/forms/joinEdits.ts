import { fieldName } from "../../src/base/templates/fieldName.ts";
import { type DetailEnds, detailEnds, ownerOf } from "../../src/base/templates/fieldValues.ts";
import { blockNames } from "../../src/base/templates/nameEntries.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { applyChanges, changesBetween } from "../../src/base/values/applyChange.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Template } from "../templates/Template.ts";
import type { Form, FormContent } from "./Form.ts";
import { markersOf } from "./locationOf.ts";
import { partsIn } from "./mergeForms.ts";
import { mix } from "./mix.ts";
import { chartSettings, derivedKeys, refreshDerived } from "./refreshDerived.ts";
import { cellText, textsOf } from "./takeChanges.ts";

/** So much of a text of the server is shown. */
const LONGEST_SHOWN = 149;

/** What each field holds: as the editor got it, as the editor has left it, and as others have. */
type States = Record<"old" | "mine" | "theirs", ReadonlyMap<string, string>>;

/** A repeated part's fields by their rows. A field outside of all is a part with one row. */
type Rows = ReadonlyMap<string, string[]>;

interface Editor {
  /** The data keys of attachments that the editor has added. */
  attached?: readonly string[];
  /** Whether a value is hidden from the editor, who can't take it over. */
  isUnseen?(key: string): boolean;
}

export interface Joined {
  content: FormContent;
  /** The places of the fields and rows that the editor has changed, as `rowsIn` names them. */
  ownPlaces: readonly string[];
  /** The names of the fields in which the editor's picture has taken the place of one that others have taken. */
  replaced: readonly string[];
}

/**
 * What an editor has made of a document, with what others have changed in it meanwhile. Refused where both have changed
 * the same field or row, and where rows have moved beside changed ones: the editor has to decide, and is told where.
 */
export function joinEdits(
  own: FormContent,
  before: FormContent,
  { content: present, attachments }: Pick<Form, "content" | "attachments">,
  template: Template,
  { attached = [], isUnseen = () => false }: Editor = {},
): Joined {
  const endOf = detailEnds(template.keyMap);
  const [old, mine, theirs] = [before, own, present].map((content) => textsOf(content, endOf));
  const [follows, isSetting] = [derivedKeys(template), chartSettings(template)];
  const isDerived = (key: string) => follows(removeKeyIndices(key)) && !isSetting(removeKeyIndices(key));
  const [placeOf, rowOf] = [placesIn(template), rowsIn(template)];
  const fields = [...new Set([...old.keys(), ...mine.keys(), ...theirs.keys()])];
  const parts = groupBy(
    fields.filter((key) => !isDerived(key)),
    (key) => placeOf(key)[0],
  );

  const names = blockNames(template.keyMap);
  const media = new Set(template.keyMap.flatMap(({ key, type }) => (type === "file" ? key : [])));
  const added = groupBy(attached, (key) => placeOf(key)[0]);
  const changes = [...parts].map(([part, keys]) => {
    const rows = groupBy(keys, (key) => placeOf(key)[1]);
    const named = keys.filter((key) => names.has(removeKeyIndices(key)));
    const pictures = new Set(keys.filter((key) => media.has(removeKeyIndices(key))));
    return changesIn(rows, { old, mine, theirs }, { named, pictures, isUnseen }, added.get(part));
  });
  const contested = changes.flatMap((each) => each.contested);
  if (contested.length) {
    const seen = contested.filter((key) => !isUnseen(key));
    throw new Refusal(409, adviceFor(seen.length ? seen : contested, template));
  }

  const renamed = changedBeside([own, before, present], endOf).filter(
    (key) => mine.get(key) === old.get(key) && theirs.get(key) === old.get(key),
  );
  const taken = [...changes.flatMap((each) => each.taken), ...renamed];
  const isTaken = new Set(taken);
  for (const key of fields) if (isDerived(key) && mine.get(key) === old.get(key)) isTaken.add(key);
  const mixed = mix(withMembers(own, before, present), present, (key) => isTaken.has(ownerOf(key, endOf)));
  return {
    content: taken.length ? refreshDerived(mixed, taken, template, attachments) : mixed,
    ownPlaces: changes.flatMap((each) => each.kept.map(([key]) => rowOf(key))),
    replaced: namesOf(
      changes.flatMap(({ replaced = [] }) => replaced),
      template,
    ),
  };
}

/**
 * The fields beside whose values only others have stored something else: whoever chooses an item again gets the name that its
 * list gives it now.
 */
function changedBeside(states: readonly FormContent[], endOf: DetailEnds): string[] {
  const [mine, old, theirs] = states.map(
    ({ data }) => new Map(data.filter(({ k }) => k.includes("-") && endOf(k)).map(({ k, v }) => [k, v])),
  );
  const changed = [...theirs].filter(([key, v]) => v !== old.get(key) && mine.get(key) === old.get(key));
  return changed.map(([key]) => ownerOf(key, endOf));
}

interface Changes {
  /** The rows that the editor has changed. */
  kept: string[][];
  /** The fields that only others have changed. */
  taken: string[];
  /** Where the changes of both exclude each other. */
  contested: string[];
  /** Where the editor's picture takes the place of one that others have taken. */
  replaced?: string[];
}

/** Fields of a repeated part that aren't plain values. */
interface Special {
  /** The fields of a measurement table that tell what the values beside them belong to. */
  named: string[];
  /** Photos and drawings. */
  pictures: ReadonlySet<string>;
  isUnseen(key: string): boolean;
}

function changesIn(
  rows: Rows,
  { old, mine, theirs }: States,
  { named, pictures, isUnseen }: Special,
  attached: readonly string[] = [],
): Changes {
  const differ = (one: States["old"], other: States["old"]) => (key: string) =>
    (one.get(key) ?? "") !== (other.get(key) ?? "");
  const [isChangedHere, isChangedThere, isOther] = [
    differ(old, mine),
    differ(old, theirs),
    differ(mine, theirs),
  ];
  const all = [...rows.values()];
  const kept = all.filter((keys) => keys.some(isChangedHere));
  const there = all.filter((keys) => keys.some(isChangedThere));
  const here = new Set(kept);
  const both = there.filter((keys) => here.has(keys));
  const taken = there.flat().filter((key) => isChangedThere(key) && !isChangedHere(key));
  const [before, left, present] = [old, mine, theirs].map((state) => textsOfRows(rows, state));

  // Attachments were added where the rows stood on the device.
  const lost = hasMoved(before, present, left) ? attached : [];
  const isRenamed = named.some((key) => old.get(key) && isOther(key));
  const isCounted = before.size === left.size || before.size === present.size;
  const areApart = !both.length && isCounted && !(isRenamed && kept.length && there.length);
  if (areApart) return { kept, taken, contested: [...lost] };

  // Nobody can enter somebody else's picture: it comes by itself to an editor who has taken over all that stands beside it.
  const withoutNewPictures = (keys: string[]) =>
    keys.every((key) => pictures.has(key) && !old.get(key) && !mine.get(key)) ? [] : keys;

  /** Where both have taken a picture, the editor's stands, and that of the others is kept in the history. */
  const isReplaced = (key: string) =>
    pictures.has(key) && Boolean(mine.get(key)) && isChangedHere(key) && isChangedThere(key) && isOther(key);

  // The editor may have taken over what others have entered. Where rows have moved, only whole rows tell.
  if (!isRenamed && holdsChangedRows(left, before, present)) return { kept, taken: [], contested: [...lost] };
  if (isRenamed || hasMoved(before, present) || hasMoved(before, left, present)) {
    const known = [...rows].flatMap(([place, keys]) => (before.has(place) || present.has(place) ? keys : []));
    const differing = known.filter(isOther);
    const contested = withoutNewPictures(differing);
    return { kept, taken: contested.length ? [] : differing, contested: [...contested, ...lost] };
  }
  const contestedIn = (keys: string[]) => {
    const filled = keys.filter((key) => old.get(key));
    const texts = filled.filter((key) => !pictures.has(key));
    const isSameRow = texts.length > 0 && !texts.some((key) => isChangedHere(key) || isChangedThere(key));
    const changed = keys.filter(isChangedThere);
    const differing = changed.filter((key) => isOther(key) && (isChangedHere(key) || !isSameRow));
    const isTakenOver = differing.length < changed.length;
    const missing = isTakenOver ? withoutNewPictures(differing) : differing;
    if (isSameRow || rows.has("")) return missing.filter((key) => !isReplaced(key));
    // What the editor has left as it was tells that the row is the same. If all is new, the editor can put it back.
    if (missing.some(isUnseen))
      return filled.every(isChangedHere) ? filled : missing.filter((key) => !isUnseen(key));
    if (missing.length) return missing;
    // It may be another row that happens to hold the same. Where samples have the same names, this is less likely.
    const others = filled.filter((key) => !isChangedThere(key));
    const replaced = others.filter(isChangedHere);
    const isOtherRow = replaced.length >= (named.length ? others.length : others.length / 2);
    return isOtherRow ? replaced : [];
  };
  const contested = [...both.flatMap(contestedIn), ...lost];
  return { kept, taken, contested, replaced: both.flat().filter(isReplaced) };
}

/** Each row's values as one text, by the row's place. */
type RowTexts = ReadonlyMap<string, string>;

function textsOfRows(rows: Rows, state: States["old"]): RowTexts {
  const texts = [...rows].map(([place, keys]) => {
    const cells = keys.flatMap((key) => {
      const text = state.get(key);
      return text ? cellText(key.replace(`.${place}.`, "."), text) : [];
    });
    return [place, cells.sort().join()] as const;
  });
  return new Map(texts.filter(([, text]) => text));
}

/** Whether rows are gone or stand where others stood, but for those that a third state has there, too. */
function hasMoved(
  before: ReadonlyMap<string, string>,
  after: ReadonlyMap<string, string>,
  other?: ReadonlyMap<string, string>,
): boolean {
  const known = new Set(before.values());
  const isMoved = ([place, text]: [string, string]) =>
    before.get(place) !== text && known.has(text) && other?.get(place) !== text;
  const areFewer = after.size < before.size && after.size !== other?.size;
  return areFewer || [...after].some(isMoved);
}

/**
 * Whether an editor, who may have removed rows, has all that others have entered in theirs. Where others have removed or
 * moved rows, one of them could be a row that the editor has changed.
 */
function holdsChangedRows(own: RowTexts, before: RowTexts, present: RowTexts): boolean {
  const [mine, old, theirs] = [own, before, present].map(textsInOrder);
  const [isMine, isOld, isTheirs] = [mine, old, theirs].map((texts) => new Set(texts));
  const [shared, sharedThere] = [
    mine.filter((text) => isTheirs.has(text)),
    theirs.filter((text) => isMine.has(text)),
  ];
  return (
    !hasMoved(before, present) &&
    theirs.every((text) => isOld.has(text) || isMine.has(text)) &&
    old.every((text) => isTheirs.has(text) || !isMine.has(text)) &&
    JSON.stringify(shared) === JSON.stringify(sharedThere)
  );
}

function textsInOrder(rows: RowTexts): string[] {
  return [...rows].sort(([one], [other]) => Number(one) - Number(other)).map(([, text]) => text);
}

/** Tells the repeated part and the row that a field lies in. The choices of one field belong together. */
function placesIn(template: Partial<Template>): (key: string) => [part: string, row: string] {
  const partOf = partsIn(template);
  return (key) => {
    const [field, row, column] = key.split(".", 3);
    return row === undefined || column === "_" ? [field, ""] : [partOf(key) ?? field, row];
  };
}

/** Names the field, or the row of a repeated part, that a data key belongs to. */
export function rowsIn(template: Partial<Template>): (key: string) => string {
  const placeOf = placesIn(template);
  return (key) => placeOf(key).join(".");
}

/** All but values and files, of which lists have what both have added. */
function withMembers(own: FormContent, before: FormContent, present: FormContent): FormContent {
  const [mine, old, theirs] = [own, before, present].map(
    ({ data, files, tags, locationMarkers, ...members }) => members,
  );
  const known = new Set(
    markersOf(before)
      .concat(markersOf(own))
      .map((marker) => JSON.stringify(marker)),
  );
  const { data, files, tags } = own;
  return {
    ...applyChanges(theirs, mine, changesBetween(old, mine)),
    ...{ data, files, tags },
    locationMarkers: [
      ...markersOf(present).filter((marker) => !marker?.key && !known.has(JSON.stringify(marker))),
      ...markersOf(own),
    ],
  };
}

function namesOf(keys: readonly string[], template: Template): string[] {
  return [...new Set(keys.map((key) => fieldName(template, key)))];
}

/** Many fields have the names of their tables. */
function adviceFor(keys: readonly string[], template: Template): string {
  const names = namesOf(keys, template);
  const advice = (named: string) =>
    `Others have changed ${named}, too. Enter what the Portal shows there, then submit again.`;
  const tables = new Set(names.map((name) => name.replace(/\.\d+\..*$/s, "")));
  const choices = [names, [...tables]].map((each) => advice(each.join(", ")));
  return choices.find(({ length }) => length <= LONGEST_SHOWN) ?? advice(`${names.length} fields of yours`);
}
