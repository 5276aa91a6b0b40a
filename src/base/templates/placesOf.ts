import { controlType } from "./controlTypes";

/** More are noise. */
const MOST_PLACES = 12;

interface NumberSettings {
  xtype: string;
  allowDecimals?: unknown;
  decimalPrecision?: unknown;
}

/** As many decimals as the fields of the type keep, unless the template says so. */
export function placesOf({ xtype, allowDecimals, decimalPrecision }: NumberSettings): number {
  if (allowDecimals === false) return 0;
  return Number(decimalPrecision ?? controlType(xtype).numbers?.decimalPrecision ?? MOST_PLACES);
}
