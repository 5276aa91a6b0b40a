import type { DataEntry } from "../entries/DataEntry";
import { type DocumentContent, DocumentData } from "../entries/DocumentData";
import type { RowNames } from "../entries/rowNames";
import { precedesFormula, withCalculated } from "../templates/formulaTimes";
import type { KeyMapRow } from "../templates/KeyMapRow";
import type { PageComponent } from "../templates/PageComponent";
import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import { needsNoEntry } from "../values/needsNoEntry";
import { onceFor } from "../values/onceFor";
import type { FormulaInput } from "./bindRows";
import { Calculations, type News } from "./Calculations";
import { withConvertedChoices } from "./convertedChoices";
import type { DerivingForm, FormTemplate } from "./Derived";
import { Engine } from "./Engine";
import { FormulaInputs } from "./FormulaInputs";
import { HiddenRows } from "./HiddenRows";
import { RowSet } from "./RowSet";
import { chosenButtons, renamedChoices } from "./radioChoices";
import { outerRow } from "./rowsOfKeys";
import { type Medium, type RuledField, readRules, settingsByRules } from "./rules";
import { repeatersOfValues, Sources } from "./Sources";
import { Total } from "./Total";

/**
 * A document that nobody has open. Formulas have left their results in it, unless these are to be renewed; the totals of
 * its tables, and what its template's rules make of it, are worked out as on the screen.
 */
export class ClosedForm implements DerivingForm {
  readonly document: DocumentData;
  readonly template: DerivingForm["template"];
  readonly repeaters: Sources;
  readonly calculationEngine: Engine;
  readonly tempValues = new Map<string, FormulaInput>();
  readonly inputs = new FormulaInputs(this);
  readonly rules: readonly RuledField[];
  readonly begunWith: string | undefined;
  readonly rowNames: RowNames | undefined;
  calculated: string[];
  readonly #rulesOf: ReadonlyMap<string, readonly RuledField[]>;
  readonly calculations: Calculations;

  constructor(
    content: DocumentContent,
    template: FormTemplate,
    readonly medium: Medium = "screen",
    isRenewed: (target: string) => boolean = () => false,
    news?: News,
  ) {
    const { keyMap, pages, calculations = [], formulaTimes, conditionalStyles = [], titleTpl } = template;
    const data = withConvertedChoices(keyMap)(content.data).map((entry) => ({ ...entry }));
    this.document = new DocumentData({ ...content, data });
    this.begunWith = content.begunWith;
    this.rowNames = content.rowNames;
    this.calculated = [...(content.calculated ?? [])];
    this.template = { keyMap, pages, calculations, formulaTimes, repeaters: template.repeaters, titleTpl };
    this.repeaters = new Sources(repeatersOfValues(template));
    this.rules = readRules(conditionalStyles, medium);
    this.#rulesOf = groupBy(this.rules, ({ field }) => field);
    this.calculationEngine = engineFor(keyMap);
    this.calculations = new Calculations(
      this,
      (derived) => derived.isVariable || derived instanceof Total || isRenewed(derived.target),
    );
    for (const { k, v } of renamedChoices(this.document, template)) this.setDerivedValue(k, v);
    for (const { k, v } of chosenButtons(this.document, pages)) this.setDerivedValue(k, v);
    this.calculations.open(news);
    this.calculations.settle();
  }

  /** The document's values, with the totals of its tables as they are now. */
  get data(): DataEntry[] {
    return this.document.content.data;
  }

  /**
   * What the rules that hold make of a component: by its data key, that of a table's row with a dot at its end, or where
   * it has none by its item id in place of the key.
   */
  settingsOf(place: string): Readonly<Record<string, unknown>> {
    const rows = new RowSet().add(outerRow(place));
    const ruled = this.#rulesOf.get(removeKeyIndices(place)) ?? [];
    return settingsByRules(ruled, this.inputs, [place], rows).get(place) ?? {};
  }

  /** A component with what the rules make of it at its place; nothing where its readers don't see it. */
  shown(component: PageComponent, place: string): PageComponent | undefined {
    const settings = this.settingsOf(place);
    const ruled = Object.keys(settings).length > 0 ? { ...component, ...settings } : component;
    const { hideOnPrint } = component;
    // The designer's own word on paper holds whatever the rules say.
    const isSettled = this.medium === "print" && typeof hideOnPrint === "boolean";
    return (isSettled ? hideOnPrint : ruled.hidden) || ruled.skip ? undefined : ruled;
  }

  /** The rows of a table that the rules hide. */
  hiddenRowsOf(tableKey: string, rows: readonly number[]): ReadonlySet<number> {
    const path = `${tableKey}.`;
    const hidden = new HiddenRows(this, removeKeyIndices(path)).among(
      rows.map((row) => `${path}${row}.`),
      new RowSet().add(outerRow(tableKey)),
    );
    return new Set([...hidden].map((rowPath) => Number(rowPath.slice(path.length, -1))));
  }

  setDerivedValue(dataKey: string, result: unknown): void {
    const value = typeof result === "string" ? result.trim() : result;
    const { entries } = this.document;
    const entry = entries.find(dataKey);
    if (needsNoEntry(value) ? !entry : entry?.v === value) return;
    if (needsNoEntry(value)) entries.remove(dataKey);
    else if (entry) entry.v = value;
    else entries.add({ k: dataKey, v: value });
    this.calculations.touch(dataKey);
  }

  precedesFormula(field: string): (dataKey: string) => boolean {
    return precedesFormula(this, this.template, field);
  }

  noteCalculated(dataKeys: readonly string[]): void {
    this.calculated = withCalculated(this, this.template, dataKeys);
  }

  setVariable(name: string, value: FormulaInput | undefined, changed: readonly string[]): void {
    if (value) this.tempValues.set(name, value);
    else this.tempValues.delete(name);
    for (const key of changed) this.calculations.touch(key);
  }
}

/** Documents are read by the thousand, and share their template's schema. */
const engineFor = onceFor((keyMap: readonly KeyMapRow[]) => {
  const engine = new Engine();
  engine.init([...new Map(keyMap.map((row) => [row.key, row])).values()]);
  return engine;
});
