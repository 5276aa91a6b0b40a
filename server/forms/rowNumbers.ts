/*
 * Brings the stored numbers of rows into line with where the rows now stand. The counters are
 * gathered once from a template's pages, under keys without indices, and each entry then finds its
 * counter by its own key stripped the same way. They are remembered per template object, so one
 * changed in place would keep its old counters.
 */
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { counterText } from "../../src/base/text/counterText.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";

type Counters = ReadonlyMap<string, PageComponent>;

const countersByTemplate = new WeakMap<Template, Counters>();

/** The counters that store the number of their row, by their keys without row indices. */
export function storedCounters(template: Template): Counters {
  const known = countersByTemplate.get(template);
  if (known) return known;
  const counters = new Map(
    walkPages(template.pages ?? [], (component, _path, _names, key): [string, PageComponent] | undefined => {
      const isCounter = component.xtype === "counter" || component.xtype === "countercol";
      return isCounter && component.saveValue && key ? [key, component] : undefined;
    }),
  );
  countersByTemplate.set(template, counters);
  return counters;
}

/** Values whose rows are numbered as they stand. */
export function withRowNumbers(data: DataEntry[], counters: Counters): DataEntry[] {
  if (!counters.size) return data;
  return data.map((entry) => {
    const counter = counters.get(removeKeyIndices(entry.k));
    if (!counter) return entry;
    const { prefix, suffix, startCount, fullPath } = counter;
    // A 0 counts as no start for a countercol, but is passed on for a counter.
    const first = counter.xtype === "countercol" ? startCount || undefined : startCount;
    // Keeps the final dot: "rooms.3.nr" gives "rooms.3.", and a key without dots gives "".
    const row = entry.k.slice(0, entry.k.lastIndexOf(".") + 1);
    return { ...entry, v: counterText(row, { prefix, suffix, startCount: first, fullPath }) };
  });
}
