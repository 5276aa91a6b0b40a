import type { PageComponent } from "./PageComponent";

/** As many decimals as the fields of the type keep, unless the template says so. */
export function placesOf({ xtype, allowDecimals, decimalPrecision }: PageComponent): number {
  if (allowDecimals === false) return 0;
  const usual = ["numberfield", "numbercol"].includes(xtype) ? 2 : 12;
  return Number(decimalPrecision ?? usual);
}
