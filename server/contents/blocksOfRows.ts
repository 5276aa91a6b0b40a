import { nameOfPlace } from "../../src/base/entries/rowNames.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import type { Template } from "../records/Template.ts";
import type { Values } from "./DocumentRows.ts";

/** Stands between the names in that of a block: a colour and a size, "Cyan | M", or samples that are tested together. */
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
    if (names.size === 0) return state;
    const nameAfter = (name: string) => names.get(name) ?? name;
    const data = state.data.map((entry) => {
      if (!entry.k.startsWith(`${table}.`) || !/\.(sizes|samples|items)\.\d+\.name$/.test(entry.k))
        return entry;
      return { ...entry, v: String(entry.v).split(BETWEEN).map(nameAfter).join(BETWEEN) };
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

/** What labels become. One that several rows have, before or after, stays: it doesn't say whose blocks are meant. */
function newNames(
  labels: ReadonlyMap<string, string>,
  labelAfter: (row: string) => string | undefined,
): Map<string, string> {
  const changes = Array.from(labels, ([row, label]) => ({ label, next: labelAfter(row) ?? label }));
  const [former, later] = [groupBy(changes, ({ label }) => label), groupBy(changes, ({ next }) => next)];
  const isClear = ({ label, next }: (typeof changes)[number]) =>
    label !== next && former.get(label)?.length === 1 && later.get(next)?.length === 1;
  return new Map(changes.filter(isClear).map(({ label, next }) => [label, next]));
}
