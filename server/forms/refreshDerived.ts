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
 * A document with its title and the totals of its tables made anew, and without the results of formulas whose values the
 * server has changed. Devices work those out when they open the document: until then, none is better than a wrong one.
 */
export function refreshDerived(content: FormContent, changed: string[], template: Template): FormContent {
  const { calculations = [], titleTpl = "" } = template;
  const tables = new Set(changed.flatMap((key) => /^(.*?)\.\d+\./.exec(key)?.[1] ?? []));
  const touched = new Set([...changed.map(removeKeyIndices), ...tables]);
  const readBy = (pattern: string) => keysOf(pattern).map((name) => removeKeyIndices(name.trim()));
  const formulas = calculations.map(({ display = "", formula = "" }) => [keysOf(display), readBy(formula)]);

  // A formula can read the result of one that comes after it.
  let results = new Set<string>();
  const isTouched = (name: string) => isIn(touched, name) || isIn(results, name);
  for (let known = -1; known < results.size; ) {
    known = results.size;
    results = new Set(formulas.flatMap(([made, read]) => (read.some(isTouched) ? made : [])));
  }
  const isStale = (key: string) => results.has(key) || isIn(tables, key);
  const fresh = content.data.filter(({ k }) => !isStale(removeKeyIndices(k)));
  const data = withTotals(fresh, template);
  return {
    ...content,
    data,
    title: readBy(titleTpl).some(isTouched) ? titleOf(template, data) : content.title,
  };
}
