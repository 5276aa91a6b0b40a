import type { DataEntry } from "../entries/DataEntry";
import { DocumentData } from "../entries/DocumentData";
import { partOf, rowsAround } from "../entries/dataKeys";
import { sumOf } from "../numbers/decimals";
import { pagesOf } from "../templates/formerSettings";
import type { Repeater } from "../templates/KeyMapRow";
import type { PageComponent } from "../templates/PageComponent";
import { componentsByKey } from "../templates/walkPages";
import { counterText } from "../text/counterText";
import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import { countDefects, countSamples } from "./defectiveSamples";
import { readMeasurements } from "./readRows";
import { keyInRow } from "./rowsOfKeys";

const DEFECTS = "-defectiveCount";
const SAMPLES = "-sampleCount";

type Components = ReadonlyMap<string, PageComponent>;
type Document = Parameters<typeof pagesOf>[0] & {
  readonly data: DataEntry[];
  readonly files?: readonly { key: string }[];
};
type Template = Parameters<typeof pagesOf>[1] & { readonly repeaters?: readonly Repeater[] };

/**
 * Values with all that follows from the rows in which they lie, besides totals: the numbers of rows, and how many samples size
 * charts have. For documents whose rows were put together without a page: there, counters and charts write it themselves.
 */
export function withRowsCounted(document: Document, template: Template): DataEntry[] {
  const { data } = document;
  const counts = new Map<string, unknown>([
    ...rowNumbers(document, template),
    ...sampleCounts(document, template),
  ]);
  if (!counts.size) return data;
  return [...data.filter(({ k }) => !counts.has(k)), ...Array.from(counts, ([k, v]) => ({ k, v }))];
}

/** The numbers of all rows that hold anything, by the keys of the counters that store them. */
function rowNumbers({ data, files = [] }: Document, template: Template): [key: string, number: string][] {
  const counters = countersOf(template);
  if (!counters.size) return [];
  const byPart = groupBy(counters, ([key]) => key.slice(0, key.lastIndexOf(".")));
  const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
  return [...new Set(keys.flatMap(rowsAround))].flatMap((row) =>
    (byPart.get(partOf(row)) ?? []).map(([key, { xtype, prefix, suffix, startCount, fullPath }]) => {
      const first = xtype === "countercol" ? startCount || undefined : startCount;
      const number = counterText(row, { prefix, suffix, startCount: first, fullPath });
      return [row + key.slice(key.lastIndexOf(".") + 1), number];
    }),
  );
}

/** How many samples each size chart has, and how many of them are defective. */
function sampleCounts(document: Document, template: Template): [key: string, count: number][] {
  if (!chartsOf(template).size) return [];
  const values = new DocumentData({ data: document.data, files: [] });
  const charts = chartsOf({ pages: pagesOf(document, template) });
  return [...charts].flatMap(([key, chart]) => {
    const { absoluteValues, outTolFactor, singleTolerance, blockSize, blockSizeAdjust } = chart;
    const matrix = template.repeaters?.find(({ to = [] }) => to.includes(key))?.from;
    const tables = new Set(values.getRecords(key, true).map(({ k }) => keyInRow(k, key)));
    return [...tables].flatMap((table): [string, number][] => {
      const rows = readMeasurements({ document: values }, table);
      const planned = matrix ? sumOf(values.getRecords(keyInRow(table, matrix), true).map(plannedIn)) : 0;
      const before = values.getValue(table + SAMPLES);
      return [
        [table + DEFECTS, countDefects(rows, { absoluteValues, outTolFactor, singleTolerance })],
        [table + SAMPLES, countSamples(rows, { blockSize, blockSizeAdjust }, before, planned)],
      ];
    });
  });
}

/** How many samples a cell of a matrix asks for. */
function plannedIn({ k, v }: DataEntry): number {
  return /\.items\.\d+\._$/.test(k) && typeof v === "number" && v > 0 ? Math.ceil(v) : 0;
}

/** The keys of what is counted in rows, without row indices. How many samples there are, some charts let their users choose. */
export function countedKeys(template: Pick<Template, "pages">): ReadonlySet<string> {
  const ofCharts = [...chartsOf(template)].flatMap(([key, { blockSizeAdjust }]) =>
    blockSizeAdjust ? key + DEFECTS : [key + DEFECTS, key + SAMPLES],
  );
  return new Set([...countersOf(template).keys(), ...ofCharts]);
}

/**
 * Tells whether anybody has entered something in a row of a document, such as "items.3". Its number is no entry.
 * @param counts whether an entry, or a file, is one of those that are asked for
 */
export function rowsWithEntries(
  document: Pick<DocumentData, "getRecords">,
  template: Pick<Template, "pages">,
  counts: (entry: DataEntry) => boolean = () => true,
): (row: string) => boolean {
  let counters: Components | undefined; // most forms never ask
  return (row) => {
    counters ??= countersOf(template);
    const isEntry = (entry: DataEntry) => !counters?.has(removeKeyIndices(entry.k)) && counts(entry);
    return (
      document.getRecords(row, true).some(isEntry) || document.getRecords(row, true, "file").some(counts)
    );
  };
}

/** The size charts by their keys, without row indices. */
export function chartsOf(template: Pick<Template, "pages">): Components {
  return componentsByKey(template.pages, ({ xtype }) => xtype === "measurementtable");
}

/** The counters that store the number of their row. */
function countersOf(template: Pick<Template, "pages">): Components {
  const isCounter = ({ xtype }: PageComponent) => xtype === "counter" || xtype === "countercol";
  return componentsByKey(template.pages, (component) => isCounter(component) && component.saveValue);
}
