import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import { keysOf, titleOf } from "./expandTemplate.ts";
import type { FormContent } from "./Form.ts";

/** Tells the data keys whose values follow from others: the results of formulas, and what tables store beside their rows. */
export function derivedKeys({ calculations = [], keyMap }: Template): (key: string) => boolean {
  const results = new Set(calculations.flatMap(({ display = "" }) => keysOf(display)));
  const tables = new Set(
    keyMap.flatMap(({ key }) => (key.includes(".") ? key.slice(0, key.lastIndexOf(".")) : [])),
  );
  return (key) => results.has(key) || [...tables].some((table) => key.startsWith(`${table}-`));
}

/**
 * A document with its title made anew, and without the results of formulas and the sums of tables whose values the server has
 * changed. Devices work them out when they open the document: until then, none is better than a wrong one.
 */
export function refreshDerived(content: FormContent, changed: string[], template: Template): FormContent {
  const { calculations = [], titleTpl = "" } = template;
  const tables = new Set(changed.flatMap((key) => /^(.*?)\.\d+\./.exec(key)?.[1] ?? []));
  const touched = new Set([...changed.map(removeKeyIndices), ...tables]);
  const isTouched = (name: string) => [...touched].some((key) => name === key || name.startsWith(`${key}-`));
  const reads = (pattern: string) => keysOf(pattern).some((name) => isTouched(removeKeyIndices(name.trim())));

  // A formula can read the result of one that comes after it.
  const results = new Set<string>();
  for (let known = -1; known < results.size; ) {
    known = results.size;
    for (const { display = "", formula = "" } of calculations)
      for (const key of reads(formula) ? keysOf(display) : []) {
        touched.add(key);
        results.add(key);
      }
  }
  const isStale = (key: string) =>
    results.has(key) || [...tables].some((table) => key.startsWith(`${table}-`));
  const data = content.data.filter(({ k }) => !isStale(removeKeyIndices(k)));
  return { ...content, data, title: reads(titleTpl) ? titleOf(template, data) : content.title };
}
