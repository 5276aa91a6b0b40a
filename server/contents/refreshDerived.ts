import type { Calculations } from "../../src/base/calculation/Calculations.ts";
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
import type { CalculatedDocument } from "../../src/base/templates/formulaTimes.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import { keysOf, titleOf } from "./expandTemplate.ts";
import type { FormContent } from "./FormContent.ts";

const CHART_SETTING = /-(format|sampleCount)$/;

const calculationsByTemplate = new WeakMap<Template, Calculations>();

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

/** The data keys of what follows from these, without row indices. */
export function resultsOf(changed: readonly string[], template: Template): string[] {
  return changed.length ? [...calculationsOf(template).keysFollowingFrom(changed).keys()] : [];
}

/**
 * A document with all that follows from its values, as when somebody types them.
 * @param changed the only formulas to work out, with those that follow from them
 */
export function withResults(
  document: DocumentContent & CalculatedDocument,
  template: Template,
  changed?: readonly string[],
): Pick<ClosedForm, "data" | "calculated"> {
  const targets = changed && [...changed, ...resultsOf(changed, template)];
  const { data, calculated } = renewResults(document, targets && new Set(targets), template);
  return { data, calculated };
}

/**
 * The values of a document that is made of others. What the first of these has had alone, and with all that stays behind, follows
 * from other values now, as the totals of its tables do.
 * @param behind the fields whose attachments stay behind
 */
export function withOwnResults(
  made: DocumentContent & CalculatedDocument,
  first: Pick<DocumentContent, "data" | "files">,
  template: Template,
  behind: readonly string[] = [],
): DataEntry[] {
  const data = withRowsCounted(made, template);
  const before = firstByKey(first.data);
  const there = new Set([...data.map(({ k }) => k), ...made.files.map(({ key }) => key)]);
  const changed = [
    ...data.filter(({ k, v }) => v !== before.get(k)).map(({ k }) => k),
    ...[...before.keys(), ...first.files.map(({ key }) => key)].filter((key) => !there.has(key)),
    ...behind,
  ];
  const following = calculationsOf(template).keysFollowingFrom(changed);
  return renewResults({ ...made, data: withoutFollowing(data, following) }, following, template).data;
}

/** Values without those that follow from others, as far as these have changed. */
function withoutFollowing(
  data: readonly DataEntry[],
  following: ReadonlyMap<string, RowSet>,
  kept: ReadonlySet<string> = new Set(),
): DataEntry[] {
  return data.filter(({ k }) => kept.has(removeKeyIndices(k)) || !isAmong(following, k));
}

function isAmong(following: ReadonlyMap<string, RowSet>, dataKey: string): boolean {
  const rows = following.get(fieldOf(removeKeyIndices(dataKey), following));
  return rows !== undefined && isInRows(dataKey, rows);
}

/** A state of a document from which another one has values. */
interface Source extends Pick<FormContent, "data"> {
  /** The fields that differ from it now. */
  changed(): string[];
}

/**
 * A document whose title, totals and results follow what the server has changed in it.
 * @param source has the results that only an open document can have, as far as all that they follow from is from there
 */
export function refreshDerived(
  content: FormContent,
  changed: string[],
  template: Template,
  attachments?: DocumentContent["attachments"],
  source?: Source,
): FormContent {
  const touched = withBesideRows(changed, content);
  const following = calculationsOf(template).keysFollowingFrom(touched);
  const totals = new Set(totalsOf(template.keyMap).map(({ key }) => key));
  const fresh = [
    ...withoutFollowing(content.data, following, totals),
    ...(source ? openResultsFrom(source, content, template) : []).filter(({ k }) => isAmong(following, k)),
  ];
  const { data, calculated } = renewResults({ ...content, data: fresh, attachments }, following, template);

  const dependent = new Set([...touched.map(removeKeyIndices), ...following.keys()]);
  const isOther = keysOf(template.titleTpl ?? "").some((key) =>
    isIn(dependent, removeKeyIndices(key.trim())),
  );
  return { ...content, data, calculated, title: isOther ? titleOf(template, data) : content.title };
}

/** The results that only an open document can have, where all that they follow from is as in their source. */
function openResultsFrom(source: Source, content: FormContent, template: Template): DataEntry[] {
  const totals = new Set(totalsOf(template.keyMap).map(({ key }) => key));
  const open = new Set([...openResults(template)].filter((key) => !totals.has(key)));
  if (!open.size) return [];
  const changed = withBesideRows(source.changed(), content);
  const others = calculationsOf(template).keysFollowingFrom(changed);
  return withoutFollowing(source.data, others).filter(({ k }) =>
    open.has(fieldOf(removeKeyIndices(k), open)),
  );
}

/** With the keys of what tables store beside their rows, where these have changed. */
function withBesideRows(changed: readonly string[], { data }: FormContent): string[] {
  const tables = new Set(changed.flatMap((key) => rowsAround(key).map((row) => row.replace(/\.\d+\.$/, ""))));
  return [...changed, ...data.map(({ k }) => k).filter((key) => isIn(tables, key))];
}

/** A document with all totals, and with the results of all formulas, or of those that are named. */
function renewResults(
  document: DocumentContent & CalculatedDocument,
  targets: Pick<ReadonlySet<string>, "has"> | undefined,
  template: Template,
): ClosedForm {
  const left = openResults(template);
  const isRenewed = (target: string) => targets?.has(target) !== false && !left.has(target);
  return new ClosedForm(document, template, "screen", isRenewed);
}

/** What follows from what in a template's documents. */
function calculationsOf(template: Template): Calculations {
  const known = calculationsByTemplate.get(template);
  if (known) return known;
  const { calculations } = new ClosedForm({ data: [], files: [] }, template, "screen", () => true);
  calculationsByTemplate.set(template, calculations);
  return calculations;
}

/**
 * The results that only an open document can have, with all that follow from them: they read the user's day, or choose an
 * item of a list. Until somebody edits the document, none is better than a wrong one.
 */
function openResults(template: Template): ReadonlySet<string> {
  const calculations = calculationsOf(template);
  const keys = new Set(template.keyMap.map(({ key }) => key));
  const open = calculations.formulas.filter(
    ({ target, readsToday }) => readsToday || keys.has(`${target}-display`),
  );
  const found = open.map(({ target }) => target);
  return new Set([...found, ...calculations.keysFollowingFrom(found).keys()]);
}
