import { nameOfPlace } from "../../src/base/entries/rowNames.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import type { Template } from "../records/Template.ts";
import type { Values } from "./DocumentRows.ts";

/** What stands between the label of a matrix's row and the item in the name of a size chart's block: "Cyan | M". */
const BETWEEN = " | ";

/**
 * States of a document (an editor's, the one before, the others') in which the blocks of size charts are called alike. Where a
 * matrix lays out a chart, its labels name them: whoever corrects one gives the row's blocks other names, too.
 */
export function withSameBlocks(
  states: Values[],
  { keyMap, repeaters = [] }: Pick<Template, "keyMap" | "repeaters">,
): Values[] {
  const keys = new Set(keyMap.map(({ key }) => key));
  const charts = repeaters
    .filter(({ from }) => keys.has(`${from}.items._`))
    .flatMap(({ from, to }) => to.map((chart) => ({ matrix: from, chart })))
    .filter(({ chart }) => keys.has(`${chart}.sizes.name`));
  return charts.reduce(withSameLabels, states);
}

function withSameLabels(states: Values[], { matrix, chart }: { matrix: string; chart: string }): Values[] {
  const labels = states.map((state) => labelsOf(state, matrix));
  const [own, before, present] = labels;
  const labelAfter = (row: string) => (own.get(row) === before.get(row) ? present : own).get(row);
  return states.map((state, at) => {
    const names = newNames(labels[at], labelAfter);
    if (names.every(([label, next]) => label === next)) return state;
    const data = state.data.map((entry) => {
      if (!entry.k.startsWith(`${chart}.`) || !/\.sizes\.\d+\.name$/.test(entry.k)) return entry;
      const name = String(entry.v);
      const [label, next] = names.find(([each]) => name.startsWith(each + BETWEEN)) ?? ["", ""];
      return { ...entry, v: next + name.slice(label.length) };
    });
    return { ...state, data };
  });
}

/** By the names of the matrix's rows. */
function labelsOf({ data, rowNames }: Values, matrix: string): Map<string, string> {
  const labels = new Map<string, string>();
  for (const { k, v } of data) {
    const place = k.startsWith(`${matrix}.`) ? /^(\d+)\.label$/.exec(k.slice(matrix.length + 1))?.[1] : "";
    if (place) labels.set(rowNames?.[matrix]?.[Number(place)] ?? nameOfPlace(Number(place)), String(v));
  }
  return labels;
}

/**
 * What each label becomes; the longest come first, as one can begin like another. One that several rows have, before or
 * after, stays: it doesn't say whose blocks are meant.
 */
function newNames(
  labels: ReadonlyMap<string, string>,
  labelAfter: (row: string) => string | undefined,
): [label: string, next: string][] {
  const changes = Array.from(labels, ([row, label]) => ({ label, next: labelAfter(row) ?? label }));
  const [former, later] = [groupBy(changes, ({ label }) => label), groupBy(changes, ({ next }) => next)];
  const isClear = ({ label, next }: (typeof changes)[number]) =>
    former.get(label)?.length === 1 && later.get(next)?.length === 1;
  return changes
    .map((change): [string, string] => [change.label, isClear(change) ? change.next : change.label])
    .sort(([one], [other]) => other.length - one.length);
}
