import { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import { keysOf, titleOf } from "./expandTemplate.ts";
import type { FormContent } from "./Form.ts";
import { isIn } from "./fieldOf.ts";

/** Tells the data keys whose values follow from others: the results of formulas, and what tables store beside their rows. */
export function derivedKeys({ calculations = [], keyMap }: Template): (key: string) => boolean {
  const results = new Set(calculations.flatMap(({ display = "" }) => keysOf(display)));
  const tables = new Set(
    keyMap.flatMap(({ key }) => (key.includes(".") ? key.slice(0, key.lastIndexOf(".")) : [])),
  );
  return (key) => results.has(key) || isIn(tables, key);
}

/** Values with the totals of the tables that they fill. */
export function withTotals(data: DataEntry[], template: Template): DataEntry[] {
  return new ClosedForm({ data, files: [] }, template).data;
}

/**
 * The values of a document that is made of others, without the results outside of its rows that only the first of these
 * has had: they follow from other values now.
 */
export function withoutFormerResults(data: DataEntry[], first: DataEntry[], template: Template): DataEntry[] {
  const before = new Map(first.map(({ k, v }) => [k, v]));
  const changed = data.filter(({ k, v }) => v !== before.get(k)).map(({ k }) => k);
  const following = new ClosedForm({ data: [], files: [] }, template).keysFollowingFrom(changed);
  return data.filter(({ k }) => k.includes(".") || !following.has(k));
}

/**
 * A document with its title and the totals of its tables made anew, and without the results of formulas whose values the
 * server has changed. Devices work those out when they open the document: until then, none is better than a wrong one.
 */
export function refreshDerived(content: FormContent, changed: string[], template: Template): FormContent {
  const tables = new Set(changed.flatMap(tablesAround));
  const besideRows = content.data.map(({ k }) => removeKeyIndices(k)).filter((key) => isIn(tables, key));
  const touched = [...changed, ...besideRows];
  const following = new ClosedForm({ data: [], files: [] }, template).keysFollowingFrom(touched);
  const stale = new Set([...besideRows, ...following]);
  const fresh = content.data.filter(({ k }) => !isIn(stale, removeKeyIndices(k)));
  const data = withTotals(fresh, template);

  const others = new Set([...touched.map(removeKeyIndices), ...following]);
  const isOther = keysOf(template.titleTpl ?? "").some((key) => isIn(others, removeKeyIndices(key.trim())));
  return { ...content, data, title: isOther ? titleOf(template, data) : content.title };
}

/** The repeated parts that a data key lies in: "rooms" and "rooms.parts" for "rooms.0.parts.3.price". */
function tablesAround(dataKey: string): string[] {
  return Array.from(dataKey.matchAll(/\.\d+(?=\.)/g), ({ index }) =>
    removeKeyIndices(dataKey.slice(0, index)),
  );
}
