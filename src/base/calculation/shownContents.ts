import type { DataEntry } from "../entries/DataEntry";
import { isInRow, rowsAround } from "../entries/dataKeys";
import type { RowNames } from "../entries/rowNames";
import { withoutRows } from "../entries/withoutRows";
import type { BegunDocument } from "../templates/formerSettings";
import { isBlank } from "../values/isEmpty";
import type { FormTemplate } from "./Derived";
import { Handover, type PictureFile } from "./Handover";
import { HidingRules, type StoredDocument } from "./HidingRules";
import { heldValues } from "./heldValues";

interface Content extends BegunDocument {
  readonly data: DataEntry[];
  readonly files: PictureFile[];
  readonly rowNames?: RowNames;
}

interface Source extends StoredDocument {
  readonly content: Content;
}

type Template = FormTemplate & { readonly templateId?: string };

export interface Making {
  origin: Template;
  target: Template;
  /** Gives a value's data key in the new document, or nothing when it isn't taken over. */
  mapKey(key: string): string | undefined;
  /** Tells by the key there whose value is made of all values, not the first: sums and the like. */
  isMadeOfAll?(key: string): boolean;
  /** Path of the row that the new document is made from. */
  pluck?: string;
  /** Whether the new one gets what rules hide, too. */
  keepsHidden?: boolean;
}

/**
 * Documents as their readers see them, for a new one that is made of them: with all that the new one's template wouldn't say by
 * itself, and without what rules hide that only the origin has.
 * @param begun the new document
 */
export function shownContents<F extends Source | undefined>(
  sources: readonly F[],
  { origin, target, mapKey, isMadeOfAll = () => false, pluck, keepsHidden }: Making,
  begun: BegunDocument,
): Shown<F>[] {
  const handover = new Handover<PictureFile>(origin, target, begun, mapKey);
  const rules = new HidingRules(origin);
  const held = heldValues(origin);
  const isCopy = sources.length === 1 && origin.templateId === target.templateId;
  const hiding = sources.map((source) => {
    if (!source || keepsHidden) return source && (() => false);
    const isHidden = rules.hiddenIn(source);
    if (!isCopy) return isHidden;
    // What a copy's own values hide again goes along.
    const staysThere = (key: string) => mapKey(key) === key;
    const { content } = source;
    const copied = { ...content, data: content.data.filter(({ k }) => staysThere(k)) };
    const isHiddenAgain = rules.hiddenIn({ content: copied, attachments: [] });
    return (key: string) => isHidden(key) && !(staysThere(key) && isHiddenAgain(key));
  });
  // What somebody has entered in one counts before what another only proposes. Rows of several stand behind one another.
  const enteredIn = (source: F, place: number) =>
    (source?.content.data ?? []).flatMap(({ k, v }) =>
      isBlank(v) || isInRow(k) || hiding[place]?.(k) ? [] : mapKey(k),
    );
  const entered = new Set(sources.length > 1 ? sources.flatMap(enteredIn) : []);
  // A sum has to count them all, also where the new document would propose the same.
  const isCounted = (key: string) => (sources.length > 1 || isInRow(key)) && isMadeOfAll(mapKey(key) ?? "");
  const shown = sources.map((source, place) => {
    const isHidden = hiding[place];
    if (!source || !isHidden) return undefined;
    const { content } = source;
    const proposals = handover
      .proposalsIn(content, isCounted)
      .filter(({ k }) => !isHidden(k) && (isCounted(k) || !entered.has(mapKey(k))));
    const whole = handover.translate({ ...content, data: held(source) }, proposals);
    const left = {
      ...whole,
      data: whole.data.filter(({ k }) => !isHidden(k)),
      files: whole.files.filter(({ key }) => !isHidden(key)),
    };
    // The row that a document is made from is known by its place.
    return pluck ? left : withoutRows(left, emptiedRows(whole, left));
  });
  return shown as Shown<F>[];
}

type Shown<F> = F extends { content: infer Content } ? Content : undefined;

/** The paths of rows in which nothing is left. */
function emptiedRows(before: Content, after: Content): string[] {
  const [filled, left] = [before, after].map(({ data, files }) => {
    const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
    return new Set(keys.flatMap(rowsAround));
  });
  return left.size === filled.size ? [] : [...filled].filter((row) => !left.has(row));
}
