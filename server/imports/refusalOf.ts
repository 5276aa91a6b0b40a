import { roundTo } from "../../src/base/numbers/numberFormat.ts";
import { limitError } from "../../src/base/numbers/numberLimits.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { validationTypes } from "../../src/base/text/validationTypes.ts";

/** Why a field would refuse a value that is typed into it; nothing when it wouldn't. */
export function refusalOf(field: PageComponent, value: unknown): string | undefined {
  if (typeof value === "number") return numberRefusal(field, value);
  return typeof value === "string" ? (textRefusal(field, value) ?? momentRefusal(field, value)) : undefined;
}

function numberRefusal(field: PageComponent, value: number): string | undefined {
  const places = placesOf(field);
  if (roundTo(value, places) !== value) return places ? `At most ${places} decimals` : "Whole numbers only";
  const ends = field.xtype === "touchslider" ? { minValue: 0, maxValue: 100 } : {};
  return limitError(value, {
    minValue: field.minValue ?? ends.minValue,
    maxValue: field.maxValue ?? ends.maxValue,
  });
}

/** As many as the fields of the type keep, unless the template says so. */
function placesOf({ xtype, allowDecimals, decimalPrecision }: PageComponent): number {
  if (allowDecimals === false) return 0;
  const usual = xtype === "numberfield" ? 2 : 12;
  return Number(decimalPrecision ?? usual);
}

function textRefusal({ maxLength, vtype }: PageComponent, text: string): string | undefined {
  if (maxLength && text.length > Number(maxLength)) return `At most ${maxLength} characters`;
  const type = typeof vtype === "string" ? validationTypes[vtype] : undefined;
  return type?.isValid(text) === false ? type.text : undefined;
}

/** Days and times are written so that texts compare. A limit that counts days from today depends on the user's day. */
function momentRefusal({ xtype, minValue, maxValue }: PageComponent, text: string): string | undefined {
  if (xtype !== "datefield" && xtype !== "timefield") return undefined;
  const isMoment = (limit: unknown): limit is string =>
    typeof limit === "string" && /^\d{4}-\d\d-\d\d$|^\d\d:\d\d$/.test(limit);
  if (isMoment(minValue) && text < minValue) return `Not before ${minValue}`;
  return isMoment(maxValue) && text > maxValue ? `Not after ${maxValue}` : undefined;
}
