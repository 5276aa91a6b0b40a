import type { DataEntry } from "../entries/DataEntry";
import { isInRow, rowsAround } from "../entries/dataKeys";
import type { RowNames } from "../entries/rowNames";
import { withoutRows } from "../entries/withoutRows";
import type { BegunDocument } from "../templates/formerSettings";
import { isBlank } from "../values/isEmpty";
import { onceFor } from "../values/onceFor";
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
  making: Making,
  begun: BegunDocument,
): Shown<F>[] {
  const { origin, target, mapKey, isMadeOfAll = () => false, pluck } = making;
  const areSeveral = sources.length > 1;
  const handover = new Handover<PictureFile>(origin, target, begun, mapKey);
  const held = heldValues(origin);
  const hiddenIn = onceFor(leftBehind(making, areSeveral));

  // What somebody has entered in one counts before what another only proposes. Rows of several stand behind one another.
  const enteredIn = (source: Source) =>
    source.content.data.flatMap(({ k, v }) =>
      isBlank(v) || isInRow(k) || hiddenIn(source)(k) ? [] : mapKey(k),
    );
  const entered = new Set(areSeveral ? sources.flatMap((source) => (source ? enteredIn(source) : [])) : []);
  // A sum has to count them all, also where the new document would propose the same.
  const isCounted = (key: string) => (areSeveral || isInRow(key)) && isMadeOfAll(mapKey(key) ?? "");

  const shown = (source: Source): Content => {
    const isHidden = hiddenIn(source);
    const proposals = handover
      .proposalsIn(source.content, isCounted)
      .filter(({ k }) => !isHidden(k) && (isCounted(k) || !entered.has(mapKey(k))));
    const whole = handover.translate({ ...source.content, data: held(source) }, proposals);
    const left = {
      ...whole,
      data: whole.data.filter(({ k }) => !isHidden(k)),
      files: whole.files.filter(({ key }) => !isHidden(key)),
    };
    // The row that a document is made from is known by its place.
    return pluck ? left : withoutRows(left, emptiedRows(whole, left));
  };
  return sources.map((source) => source && shown(source)) as Shown<F>[];
}

/** Tells what rules hide in a document and doesn't go along: a copy takes with it what its own values hide again. */
function leftBehind(
  { origin, target, mapKey, keepsHidden }: Making,
  areSeveral: boolean,
): (source: Source) => (key: string) => boolean {
  if (keepsHidden) return () => () => false;
  const rules = new HidingRules(origin);
  if (areSeveral || origin.templateId !== target.templateId) return (source) => rules.hiddenIn(source);
  const keepsKey = (key: string) => mapKey(key) === key;
  return (source) => {
    const { content } = source;
    const copied = { ...content, data: content.data.filter(({ k }) => keepsKey(k)) };
    const isHidden = rules.hiddenIn(source);
    const isHiddenAgain = rules.hiddenIn({ content: copied, attachments: [] });
    return (key) => isHidden(key) && !(keepsKey(key) && isHiddenAgain(key));
  };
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
