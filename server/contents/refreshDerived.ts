import { titleOf } from "../../src/base/calculation/applyTpl.ts";
import type { News } from "../../src/base/calculation/Calculations.ts";
import { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import type { RowSet } from "../../src/base/calculation/RowSet.ts";
import { isInRows, partAround } from "../../src/base/calculation/rowsOfKeys.ts";
import { totalsOf } from "../../src/base/calculation/Total.ts";
import { chartsOf, withRowsCounted } from "../../src/base/calculation/withRowsCounted.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import { rowsAround } from "../../src/base/entries/dataKeys.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { fieldOf, isIn } from "../../src/base/templates/fieldOf.ts";
import { besideRows } from "../../src/base/templates/fieldValues.ts";
import { formulasChangedSince } from "../../src/base/templates/formulaTimes.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { onceFor } from "../../src/base/values/onceFor.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { keysOf } from "./expandTemplate.ts";

const CHART_SETTING = /-(format|sampleCount)$/;

/** Tells the data keys whose values follow from others: the results of formulas, and what tables store beside their rows. */
export function derivedKeys({ calculations = [], keyMap }: Template): (key: string) => boolean {
  const results = new Set(calculations.flatMap(({ display = "" }) => keysOf(display)));
  const isBesideRows = besideRows(keyMap);
  return (key) => results.has(key) || isBesideRows(key);
}

/**
 * The data keys of results that tell the rows in which they stand apart: they come from the rows of another part, and are there
 * before anybody has entered something beside them.
 */
export function resultsOfOtherRows({ calculations = [] }: Template): ReadonlySet<string> {
  const keys = calculations.flatMap(({ display = "", formula = "" }) => {
    const read = keysOf(formula).flatMap((key) => partAround(key) ?? []);
    return keysOf(display).filter((key) => {
      const own = partAround(key);
      return own && !read.includes(own) && read.some((part) => !own.startsWith(part));
    });
  });
  return new Set(keys);
}

/** Tells the data keys of what users set for a size chart as a whole. They lie beside its rows, as totals do. */
export function chartSettings(template: Template): (key: string) => boolean {
  const charts = chartsOf(template);
  return (key) => CHART_SETTING.test(key) && charts.has(key.replace(CHART_SETTING, ""));
}

/** A document with what follows from its values. */
export type Results = Pick<FormContent, "data" | "calculated" | "title">;

/** The data keys of what follows from these, without row indices. */
export function resultsOf(changed: readonly string[], template: Template): string[] {
  return [...derivationIn(template).calculations.keysFollowingFrom(changed).keys()];
}

/** The data keys of results that only an open document can have, with all that follow from them. */
export function openResultsOf(template: Template): ReadonlySet<string> {
  return derivationIn(template).open;
}

/**
 * A document with all that follows from its values, as when somebody types them.
 * @param targets the only fields whose formulas are worked out
 * @param news what they are to follow; without it, everything
 */
export function withResults(
  document: DocumentContent,
  template: Template,
  targets?: Iterable<string>,
  news?: News,
): Results {
  const { open } = derivationIn(template);
  const wanted = targets && new Set(targets);
  const isRenewed = (target: string) => wanted?.has(target) !== false && !open.has(target);
  const form = new ClosedForm(document, template, "screen", isRenewed, news);
  return { data: form.data, calculated: form.calculated, title: titleOf(form).trim() || template.name };
}

/**
 * A document that is made of others. What the first of these has had alone, and with all that stays behind, follows from other
 * values now, as the totals of its tables do.
 * @param behind the fields whose attachments stay behind
 * @param original the only one, where it is of the same kind: its results stay until something changes that they follow from
 */
export function withOwnResults(
  made: DocumentContent,
  first: Pick<DocumentContent, "data" | "files">,
  template: Template,
  behind: readonly string[] = [],
  original?: FormContent,
): Results {
  const { calculations, open, totals } = derivationIn(template);
  const counted = { ...made, data: withRowsCounted(made, template) };
  const following = calculations.keysFollowingFrom([...differences(first, counted), ...behind]);
  // Those that follow from each other need what they hold.
  for (const formula of calculations.formulas)
    if (calculations.isCircular(formula)) following.delete(formula.target);
  if (!original)
    return withResults({ ...made, data: counted.data.filter(({ k }) => !isAmong(following, k)) }, template);

  const isTotal = ({ k }: DataEntry) => totals.has(removeKeyIndices(k));
  const whole = [...counted.data.filter((entry) => !isTotal(entry)), ...original.data.filter(isTotal)];
  const changed = [...differences(original, { ...counted, data: whole }), ...behind];
  const renewed = calculations.keysFollowingFrom(changed);
  // What comes along without anything that it follows from stays.
  const fed = calculations.keysFollowingFrom(whole.map(({ k }) => k));
  const isOpen = ({ k }: DataEntry) => isIn(open, removeKeyIndices(k)) && isAmong(fed, k);
  const isStale = (entry: DataEntry) =>
    isAmong(following, entry.k) || (isAmong(renewed, entry.k) && (isTotal(entry) || isOpen(entry)));
  const news = {
    formulas: [...formulasChangedSince(template, original.lastChange), ...changed.map(removeKeyIndices)],
    values: [...changed, ...whole.filter(isStale).map(({ k }) => k)],
  };
  return withResults({ ...made, data: whole.filter((entry) => !isStale(entry)) }, template, undefined, news);
}

/** The data keys under which two documents hold something else. */
function differences(
  before: Pick<DocumentContent, "data" | "files">,
  { data, files }: Pick<DocumentContent, "data" | "files">,
): string[] {
  const former = firstByKey(before.data);
  const there = new Set([...data.map(({ k }) => k), ...files.map(({ key }) => key)]);
  return [
    ...data.filter(({ k, v }) => v !== former.get(k)).map(({ k }) => k),
    ...[...former.keys(), ...before.files.map(({ key }) => key)].filter((key) => !there.has(key)),
  ];
}

function isAmong(following: ReadonlyMap<string, RowSet>, dataKey: string): boolean {
  const rows = following.get(fieldOf(removeKeyIndices(dataKey), following));
  return rows !== undefined && isInRows(dataKey, rows);
}

/** What others have made of a document that was joined with theirs. */
interface Others extends Pick<FormContent, "data"> {
  /** The fields that differ from it now. */
  changed(): string[];
  /** Whether only they have changed a value. */
  haveEntered(key: string): boolean;
}

/**
 * A document whose title, totals and results follow what the server has changed in it.
 * @param others have the results that follow only from what is theirs, also those that they have typed over
 */
export function refreshDerived(
  content: FormContent,
  changed: string[],
  template: Template,
  attachments?: DocumentContent["attachments"],
  others?: Others,
): FormContent {
  const { calculations, targets, totals, open, inTitle } = derivationIn(template);
  const isTotal = (key: string) => totals.has(removeKeyIndices(key));
  // Totals follow from their columns only.
  const beside = (keys: readonly string[]) => withBesideRows(keys, content).filter((key) => !isTotal(key));
  const touched = beside(changed);
  const following = calculations.keysFollowingFrom(touched);
  const forOthers = others && calculations.keysFollowingFrom(beside(others.changed()));
  const isTheirs = ({ k }: DataEntry) => {
    if (!forOthers || isTotal(k) || isAmong(forOthers, k)) return false;
    return isAmong(following, k) || (others.haveEntered(k) && isIn(targets, removeKeyIndices(k)));
  };
  const isOpen = ({ k }: DataEntry) =>
    !isTotal(k) && isAmong(following, k) && isIn(open, removeKeyIndices(k));
  const theirs = others?.data.filter(isTheirs) ?? [];
  const data = [...content.data.filter((entry) => !isTheirs(entry) && !isOpen(entry)), ...theirs];
  const results = new Map(
    Array.from(following, ([key, rows]) => [key, forOthers ? rows.sharedWith(forOthers.get(key)) : rows]),
  );
  const news = { formulas: [], values: [], results };
  const worked = withResults({ ...content, data, attachments }, template, following.keys(), news);
  const renewed = [...touched, ...theirs.map(({ k }) => k)].map(removeKeyIndices);
  const dependent = new Set([...renewed, ...following.keys()]);
  const isOther = inTitle.some((key) => isIn(dependent, key));
  return { ...content, ...worked, title: isOther ? worked.title : content.title };
}

/** With the keys of what tables store beside their rows, where these have changed. */
function withBesideRows(changed: readonly string[], { data }: FormContent): string[] {
  const tables = new Set(changed.flatMap((key) => rowsAround(key).map((row) => row.replace(/\.\d+\.$/, ""))));
  return [...changed, ...data.map(({ k }) => k).filter((key) => isIn(tables, key))];
}

/** What follows from what in a template's documents. */
const derivationIn = onceFor((template: Template) => {
  const { calculations, repeaters } = new ClosedForm({ data: [], files: [] }, template, "screen", () => true);
  const keys = new Set(template.keyMap.map(({ key }) => key));
  const totals = new Set(totalsOf(template.keyMap).map(({ key }) => key));
  const found = calculations.formulas
    .filter(({ target, readsToday }) => readsToday || keys.has(`${target}-display`))
    .map(({ target }) => target);
  const named = keysOf(template.titleTpl ?? "").map((key) => removeKeyIndices(key.trim()));
  return {
    calculations,
    targets: new Set(calculations.formulas.map(({ target }) => target)),
    totals,
    /**
     * The results that only an open document can have, with all that follow from them: they read the user's day, or choose an
     * item of a list. Until somebody edits the document, none is better than a wrong one.
     */
    open: new Set([...found, ...calculations.keysFollowingFrom(found).keys()]),
    /** The fields whose values its title says. */
    inTitle: named.map((key) => repeaters.sourceOf(key) ?? key),
  };
});
