import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { lastingKeys } from "../../src/base/entries/rowNames.ts";
import { fieldLabel } from "../../src/base/templates/fieldName.ts";
import { fieldTexts } from "../../src/base/templates/fieldTexts.ts";
import { measuredLabels } from "../../src/base/templates/measuredLabels.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { componentsByKey } from "../../src/base/templates/walkPages.ts";
import { counted } from "../../src/base/text/counted.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { applyChanges, changesBetween } from "../../src/base/values/applyChange.ts";
import { shortened } from "../base/shortened.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { joinContents } from "./joinContents.ts";
import { markersOf } from "./locationOf.ts";
import { readableValues } from "./readableValues.ts";
import { refreshJoined } from "./refreshJoined.ts";

/** So much of a text of the server is shown. */
const LONGEST_SHOWN = 149;
const LEAST_QUOTED = 50;
const LONGEST_ROW_NAME = 20;
/** More never fit. */
const MOST_NAMED = 10;
const ADVICE = "Submit again to keep yours.";

export interface Joined {
  content: FormContent;
  /** The names of the fields in which the editor's picture has taken the place of one that others have taken. */
  replaced: readonly string[];
  /** Those of the fields that the editor or the template has filled, but others first. */
  kept: readonly string[];
  /** A line on each row that the editor has removed, but that stays because others have changed it. */
  staying: readonly string[];
  /** What others have entered where the editor has entered something else, as a text. The editor's stand. */
  contested?: string;
}

/**
 * What an editor has made of a document, with what others have changed in it meanwhile.
 * @param isUnseen whether a value is hidden from the editor, who can't have changed it
 */
export function joinEdits(
  own: FormContent,
  before: FormContent,
  { content: present, attachments }: Pick<Form, "content" | "attachments">,
  template: Template,
  isUnseen: (key: string) => boolean = () => false,
): Joined {
  const states = { own: withMembers(own, before, present), before, present };
  const closing = closingFields(template);
  const media = new Set(template.keyMap.flatMap(({ key, type }) => (type === "file" ? key : [])));
  const kept: string[] = [];
  const { content, contested, staying } = joinContents(states, template, {
    bringsBack: true,
    isForeign: isUnseen,
    isStamp: (key) => Boolean(closing.get(removeKeyIndices(key))?.autofill),
    isSettled(own, { entered: formerText }, { text: otherText }) {
      const { key, text } = own;
      const isFilledIn = !formerText && own.isFilledIn;
      const plainKey = removeKeyIndices(key);
      const field = !formerText && otherText ? closing.get(plainKey) : undefined;
      // The editor's own name or day may have been meant.
      if (field ? field.lockOnChange : isFilledIn) kept.push(key);
      // Who has removed a picture hasn't seen the one that is there instead.
      return isFilledIn || field !== undefined || (!text && media.has(plainKey));
    },
  });

  // Nobody can enter somebody else's picture, or the notes on it: the editor's stand, and the history keeps the others'.
  const isPicture = (key: string) => media.has(removeKeyIndices(key));
  const refreshed = refreshJoined(content, { own, before, present }, template, attachments);
  // What an answer of the others hides is cleared: there is nothing to keep.
  const left = new Set(refreshed.data.map(({ k }) => k));
  const gone = content.data.map(({ k }) => k).filter((key) => !left.has(key));
  const cleared = new Set(gone.map(lastingKeys(content, template)));
  const nameOf = lastingKeys(own, template);
  const undecided = [...contested].filter(([key]) => !isPicture(key) && !cleared.has(nameOf(key)));
  return {
    content: refreshed,
    replaced: namesOf([...contested.keys()].filter(isPicture), template),
    kept: namesOf(kept, template),
    staying: staying.length ? whyRowsStay(staying, refreshed, template, isUnseen) : [],
    contested: undecided.length ? entriesOfOthers(undecided, present, template, isUnseen) : undefined,
  };
}

/** The fields that are closed once they are filled, by the template or a user: nobody could enter there what others have. */
function closingFields({ pages = [] }: Template): ReadonlyMap<string, PageComponent> {
  const closes = ({ readOnly, autofill, lockOnChange }: PageComponent) =>
    lockOnChange || (readOnly && autofill);
  return componentsByKey(pages, closes);
}

/** All but values and files, of which lists have what both have added. */
function withMembers(own: FormContent, before: FormContent, present: FormContent): FormContent {
  const [mine, old, theirs] = [own, before, present].map(
    ({ data, files, rowNames, tags, locationMarkers, ...members }) => members,
  );
  const known = new Set(
    markersOf(before)
      .concat(markersOf(own))
      .map((marker) => JSON.stringify(marker)),
  );
  const { data, files, rowNames, tags } = own;
  return {
    ...applyChanges(theirs, mine, changesBetween(old, mine)),
    ...{ data, files, rowNames, tags },
    locationMarkers: [
      ...markersOf(present).filter((marker) => !marker?.key && !known.has(JSON.stringify(marker))),
      ...markersOf(own),
    ],
  };
}

function namesOf(keys: readonly string[], template: Template): string[] {
  return [...new Set(keys.map((key) => fieldLabel(template, key)))];
}

function whyRowsStay(
  rows: readonly string[],
  content: FormContent,
  template: Template,
  isUnseen: (key: string) => boolean,
): string[] {
  const { values, rowNamesFor } = quotesFrom(content, template, isUnseen);
  const labelsOf = measuredLabels(template);
  return rows.map((path) => {
    const row = path.slice(0, -1);
    // A table of measurements names its row or sample, and then the field.
    const [table, ...labels] = labelsOf(`${path}_field`, (key) => values.get(key)) ?? [];
    const name = table ? `${table}, ${labels.at(-2)}` : fieldLabel(template, row, rowNamesFor(row));
    return `${name} wasn't removed: others have changed it meanwhile.`;
  });
}

/** Quotes what a document holds as its pages show it, but for what is hidden from the reader. */
function quotesFrom({ data }: FormContent, template: Template, isUnseen: (key: string) => boolean) {
  const values = readableValues(template)(firstByKey(data.filter(({ k }) => !isUnseen(k))));
  const textOf = fieldTexts(template.pages);
  const quote = (at: string, longest?: number) => {
    const value = values.get(at);
    return value === undefined ? undefined : `"${shortened(String(textOf(at, value)), longest)}"`;
  };
  /** What stands first in a row tells which one it is. Its number can be that of another one by now. */
  const rowNamesFor = (key: string) => (at: number, columns: readonly string[]) => {
    const row = key.split(".", at + 1).join(".");
    const first = columns.map((column) => `${row}.${column}`).find((cell) => values.has(cell));
    return first && first !== key ? quote(first, LONGEST_ROW_NAME) : undefined;
  };
  return { values, quote, rowNamesFor };
}

/** @param undecided where a field is on the editor's device, and where it is in `present`: rows can have come before its own */
function entriesOfOthers(
  undecided: readonly [key: string, there: string][],
  present: FormContent,
  template: Template,
  isUnseen: (key: string) => boolean,
): string {
  const { values, quote, rowNamesFor } = quotesFrom(present, template, isUnseen);
  const labelsOf = measuredLabels(template);
  const entries = undecided.slice(0, MOST_NAMED).map(([key, there]) => {
    const labels = labelsOf(key, (place) => values.get(place), there) ?? [
      fieldLabel(template, key, rowNamesFor(there)),
    ];
    const name = labels.map((label) => shortened(label)).join(", ");
    return (longest: number) => `${name}: ${quote(there, longest) ?? "nothing"}`;
  });
  const say = (count: number, longest: number) => {
    const named = entries.slice(0, count).map((entry) => entry(longest));
    const left = undecided.length - count;
    const others = left ? ` and ${counted(left, "more field")}` : "";
    return `Others have entered ${named.join(", ")}${others}. ${ADVICE}`;
  };
  const roomBeside = (count: number) => LONGEST_SHOWN - say(count, LEAST_QUOTED).length;
  const count = entries.findLastIndex((_, at) => roomBeside(at + 1) >= 0) + 1;
  return count
    ? say(count, LEAST_QUOTED + Math.floor(roomBeside(count) / count))
    : `Others have changed ${counted(undecided.length, "field")} of yours. ${ADVICE}`;
}
