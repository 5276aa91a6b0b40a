/*
 * Sorts a value by its JavaScript type and stops at the first rule it breaks. Numbers are checked
 * for decimals, then against limits; texts for length and pattern, then as a day or time. Values
 * of other types pass unchecked.
 */
import { readDayLimit } from "../../src/base/dates/dates.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { readTime } from "../../src/base/dates/readTime.ts";
import { roundTo } from "../../src/base/numbers/decimals.ts";
import { limitError } from "../../src/base/numbers/numberLimits.ts";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { placesOf } from "../../src/base/templates/placesOf.ts";
import { validationTypes } from "../../src/base/text/validationTypes.ts";

/** Why a field would refuse a value that is typed into it; nothing when it wouldn't. */
export function refusalOf(field: PageComponent, value: unknown, today: Date): string | undefined {
  if (typeof value === "number") return numberRefusal(field, value);
  if (typeof value !== "string") return undefined;
  return textRefusal(field, value) ?? momentRefusal(field, value, today);
}

function numberRefusal(field: PageComponent, value: number): string | undefined {
  const places = placesOf(field);
  // With 2 places, 1.239 rounds to 1.24, differs from what was typed and is refused.
  if (roundTo(value, places) !== value) return places ? `At most ${places} decimals` : "Whole numbers only";
  // The field's own limits go first, even 0; its control type's fill in for those that are null or
  // undefined.
  const { minValue, maxValue } = controlType(field.xtype).numbers ?? {};
  return limitError(value, {
    minValue: field.minValue ?? minValue,
    maxValue: field.maxValue ?? maxValue,
  });
}

function textRefusal({ maxLength, vtype }: PageComponent, text: string): string | undefined {
  if (maxLength && text.length > Number(maxLength)) return `At most ${maxLength} characters`;
  const type = typeof vtype === "string" ? validationTypes[vtype] : undefined;
  // An unknown `vtype` gives undefined here, not false, so it refuses nothing.
  return type?.isValid(text) === false ? type.text : undefined;
}

/** Days and times are written so that texts compare. */
function momentRefusal(
  { xtype, minValue, maxValue }: PageComponent,
  text: string,
  today: Date,
): string | undefined {
  // Other types of field get no limits here, so their texts pass.
  const [first, last] = [minValue, maxValue].map((limit) => {
    if (xtype === "timefield") return readTime(limit);
    const day = xtype === "datefield" ? readDayLimit(limit, today) : undefined;
    return day && formatDate(day, "Y-m-d");
  });
  // "2024-09-30" sorts before "2024-10-01" thanks to the leading zero. The limits themselves are
  // allowed.
  if (first && text < first) return `Not before ${first}`;
  return last && text > last ? `Not after ${last}` : undefined;
}
