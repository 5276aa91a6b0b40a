import { nameOfPlace } from "../../src/base/entries/rowNames.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import type { Template } from "../records/Template.ts";
import type { Values } from "./DocumentRows.ts";

/** What stands between the label of a matrix's row and the item in the name of a size chart's block: "Cyan | M". */
const BETWEEN = " | ";

/** A table whose blocks are called after rows elsewhere, and the key of these rows' labels. */
interface Labelled {
  table: string;
  labels: string;
}

/**
 * States of a document (an editor's, the one before, the others') in which the blocks of tables are called alike. The labels of
 * a matrix name those of the size chart that it lays out, and the list of samples those of their results: whoever corrects a
 * label gives the row's blocks other names, too.
 */
export function withSameBlocks(
  states: Values[],
  { keyMap, pages = [], repeaters = [] }: Pick<Template, "keyMap" | "pages" | "repeaters">,
): Values[] {
  const keys = new Set(keyMap.map(({ key }) => key));
  const charts = repeaters
    .filter(({ from }) => keys.has(`${from}.items._`))
    .flatMap(({ from, to }) => to.map((table) => ({ table, labels: `${from}.label` })))
    .filter(({ table }) => keys.has(`${table}.sizes.name`));
  const listed = walkPages(pages, ({ blockDataListT }, _path, _names, table): Labelled | undefined =>
    table && typeof blockDataListT === "string" ? { table, labels: blockDataListT } : undefined,
  );
  return [...charts, ...listed].reduce(withSameLabels, states);
}

function withSameLabels(states: Values[], { table, labels: key }: Labelled): Values[] {
  const labels = states.map((state) => labelsOf(state, key));
  const [own, before, present] = labels;
  const labelAfter = (row: string) => (own.get(row) === before.get(row) ? present : own).get(row);
  return states.map((state, at) => {
    const names = newNames(labels[at], labelAfter);
    if (names.every(([label, next]) => label === next)) return state;
    const data = state.data.map((entry) => {
      if (!entry.k.startsWith(`${table}.`) || !/\.(sizes|samples|items)\.\d+\.name$/.test(entry.k))
        return entry;
      const name = String(entry.v);
      const found = names.find(([label]) => name === label || name.startsWith(label + BETWEEN));
      return found ? { ...entry, v: found[1] + name.slice(found[0].length) } : entry;
    });
    return { ...state, data };
  });
}

/** By the names of their rows. */
function labelsOf({ data, rowNames }: Values, key: string): Map<string, string> {
  const part = key.slice(0, key.lastIndexOf("."));
  const labels = new Map<string, string>();
  for (const { k, v } of data) {
    const place = k.startsWith(`${part}.`) ? /^\d+/.exec(k.slice(part.length + 1))?.[0] : undefined;
    if (place && k === `${part}.${place}${key.slice(part.length)}`)
      labels.set(rowNames?.[part]?.[Number(place)] ?? nameOfPlace(Number(place)), String(v));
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
