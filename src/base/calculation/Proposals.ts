import type { DataEntry } from "../entries/DataEntry";
import { type DocumentContent, DocumentData } from "../entries/DocumentData";
import { partOf, rowsAround } from "../entries/dataKeys";
import { addedRows } from "../entries/rowNames";
import { controlType } from "../templates/controlTypes";
import { pagesOf } from "../templates/formerSettings";
import type { PageComponent } from "../templates/PageComponent";
import { proposedEntries } from "../templates/proposedEntries";
import { nameOfButton } from "../templates/radioButtons";
import { componentsByKey } from "../templates/walkPages";
import { groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { memoize } from "../values/memoize";
import { presentValues } from "./convertedChoices";
import type { FormTemplate } from "./Derived";
import { repeatersOfValues, Sources } from "./Sources";

/** By data key without row indices. */
export type Fields = ReadonlyMap<string, PageComponent>;

interface Proposal {
  place: string;
  value: unknown;
  /** What the document would hold, had somebody entered it. */
  entries: DataEntry[];
}

/** Documents of so many states of their template are read at once. */
const MOST_STATES = 100;

/** What a template's documents show in fields that nobody has filled or emptied. */
export class Proposals {
  /** What stores values, with all that the template said of it when a document was begun. */
  readonly fieldsIn = memoize(
    (begunWith) => componentsByKey(pagesOf({ begunWith }, this.template)),
    MOST_STATES,
  );
  readonly #sources: Sources;

  constructor(readonly template: FormTemplate) {
    this.#sources = new Sources(repeatersOfValues(template));
  }

  of(document: DocumentContent): Proposal[] {
    return this.untouched(document, (field) => !isBlank(proposalOf(field))).map(({ place, field }) => {
      const value = proposalOf(field);
      const named = { ...field, proposedName: document.proposedNames?.[field.itemId ?? ""] };
      const entries = presentValues(this.template.keyMap)(proposedEntries(named, place, value));
      return { place, value, entries };
    });
  }

  /** Where a document shows such fields in which nobody has entered or emptied anything. */
  untouched(
    document: DocumentContent,
    isWanted: (field: PageComponent) => boolean,
  ): { place: string; field: PageComponent }[] {
    const fields = this.fieldsIn(document.begunWith ?? "");
    const wanted = [...fields].filter(
      ([key, field]) => !field.hidden && !this.#sources.isTarget(key) && isWanted(field),
    );
    if (!wanted.length) return [];
    // Long documents have most of their values elsewhere.
    const beginnings = new Set(wanted.map(([key]) => beginningOf(key)));
    const isNear = (key: string) => beginnings.has(beginningOf(key));
    const data = document.data.filter(({ k }) => isNear(k));
    const files = document.files.filter(({ key }) => isNear(key));
    const stored = new DocumentData({ data, files });
    const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
    const rows = groupBy(
      new Set([...keys.flatMap(rowsAround), ...addedRows(document.rowNames ?? {})]),
      partOf,
    );
    return wanted.flatMap(([key, field]) =>
      placesOf(key, fields, rows)
        .filter((place) => !stored.isCleared(place) && !stored.getRecords(place).length)
        .map((place) => ({ place, field })),
    );
  }
}

/** What a field shows while nothing is entered. The buttons of a group leave that to the group. */
export function proposalOf({ xtype, value, checked, items = [] }: PageComponent): unknown {
  if (xtype === "radio" || !controlType(xtype).proposals) return undefined;
  const button = xtype === "radiogroup" && items.find((each) => each.checked);
  return (value === false ? null : value) ?? (button ? nameOfButton(button) : checked || null);
}

function beginningOf(key: string): string {
  const end = key.search(/[.-]/);
  return end < 0 ? key : key.slice(0, end);
}

/** Where a field stands: in each row of the repeated part that it lies in, whose paths are given. */
function placesOf(key: string, fields: Fields, rows: ReadonlyMap<string, readonly string[]>): string[] {
  const isRepeated = (part: string) => fields.get(part)?.xtype.startsWith("dynamic");
  let part = key;
  while (part && !isRepeated(part)) part = part.slice(0, Math.max(0, part.lastIndexOf(".")));
  return part ? (rows.get(part) ?? []).map((row) => row + key.slice(part.length + 1)) : [key];
}
