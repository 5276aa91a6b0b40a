import { roundTo } from "../numbers/decimals";
import { findFirstPageComponent } from "../templates/findPageComponents";
import { placesOf } from "../templates/placesOf";
import type { FormTemplate } from "./Derived";
import { totalsOf } from "./Total";

/** The values of a name in a text for people: numbers have no more decimals there than their field, or column, shows. */
export function asShown(
  values: readonly unknown[],
  name: string,
  { keyMap, pages = [] }: FormTemplate,
): readonly unknown[] {
  if (!values.some(isFraction)) return values;
  const column = totalsOf(keyMap).find(({ key }) => key === name)?.column;
  const field = findFirstPageComponent(pages, column ?? name);
  const places = placesOf(field ?? { xtype: "" });
  return values.map((value) => (isFraction(value) ? roundTo(value, places) : value));
}

function isFraction(value: unknown): value is number {
  return typeof value === "number" && !Number.isInteger(value);
}
