import { lastingKeys, type RowNames } from "../entries/rowNames";
import { groupBy } from "../values/groupBy";
import { isSameData } from "../values/isSameData";
import type { Repeater } from "./KeyMapRow";
import type { Calculation } from "./translateKeys";

/** When a field or variable got a formula, and when that was last changed: the template's `lastChange` from then on. */
interface FormulaTime {
  /** Unknown where it has had one ever since the template was made, or since an earlier version of Vexo. */
  since?: string;
  changed: string;
}

/** By the target. Formulas that have never been changed are missing. */
export type FormulaTimes = Readonly<Record<string, FormulaTime | undefined>>;

export interface CalculatingTemplate {
  readonly calculations?: readonly Calculation[];
  readonly formulaTimes?: FormulaTimes;
  readonly repeaters?: readonly Repeater[];
}

/** What a document tells of formulas that came after it. */
export interface CalculatedDocument {
  /** The `lastChange` that its template had when it was begun. */
  readonly begunWith?: string;
  /**
   * The fields that have got a formula since then, and hold its results. Where some rows still hold what was entered, the
   * results in the others, by the names of their rows.
   */
  readonly calculated?: readonly string[];
  readonly rowNames?: RowNames;
}

/** A changed template that knows since when each of its formulas has been as it is. */
export function withFormulaTimes<T extends CalculatingTemplate & { lastChange: string }>(
  template: T,
  before: CalculatingTemplate,
): T {
  const { lastChange } = template;
  const [had, has] = [before, template].map(formulasByTarget);
  const times = Array.from(has, ([target, formulas]): [string, FormulaTime | undefined] => {
    const known = before.formulaTimes?.[target];
    const former = had.get(target);
    if (isSameData(formulas, former)) return [target, known];
    return [target, { since: former ? known?.since : lastChange, changed: lastChange }];
  });
  return { ...template, formulaTimes: Object.fromEntries(times.filter(([, time]) => time)) };
}

/** The targets of the formulas that aren't as they were in an earlier version of the template. */
export function formulasChangedSince(
  { formulaTimes = {} }: CalculatingTemplate,
  lastChange: string,
): string[] {
  return Object.keys(formulaTimes).filter((target) => lastChange < formulaTimes[target]!.changed);
}

/** Tells the values of a field that can be what was entered in the document before there was a formula for it. */
export function precedesFormula(
  document: CalculatedDocument,
  template: CalculatingTemplate,
  field: string,
): (dataKey: string) => boolean {
  const { begunWith = "", calculated = [] } = document;
  const isEarlier = begunWith < (template.formulaTimes?.[field]?.since ?? "");
  if (!isEarlier || calculated.includes(field)) return () => false;
  const results = new Set(calculated);
  const nameOf = lastingKeys(document, template);
  return (dataKey) => !results.has(nameOf(dataKey));
}

/** What a document notes as `calculated` once the values under some data keys are results, too. */
export function withCalculated(
  document: CalculatedDocument,
  template: CalculatingTemplate,
  dataKeys: readonly string[],
): string[] {
  return [...(document.calculated ?? []), ...dataKeys.map(lastingKeys(document, template))];
}

function formulasByTarget({ calculations = [] }: CalculatingTemplate): Map<string, string[]> {
  const byTarget = groupBy(calculations, ({ display = "" }) => display.slice(1, -1));
  return new Map(Array.from(byTarget, ([target, all]) => [target, all.map(({ formula = "" }) => formula)]));
}
