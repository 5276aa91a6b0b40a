import { isList, looselyEqual, toNumber, toText, toTruth, type Value } from "../values";
import { isFilledList } from "./numbers";

export const listFunctions = {
  /** How many elements or pieces of text are equal to the value; without one, the length. */
  count(content: Value, value?: Value): Value {
    if (typeof content === "string") {
      return value === undefined ? content.length : content.split(toText(value)).length - 1;
    }
    if (!isList(content)) return 0;
    return value === undefined ? content.length : positionsOf(content, value).length;
  },

  /** The first position of the value, counted from the base. */
  index(content: Value, value: Value = null, base: Value = null): Value {
    const offset = toTruth(base) ? toNumber(base) : 0;
    if (isList(content)) return content.indexOf(value) + offset;
    return typeof content === "string" ? content.indexOf(toText(value)) + offset : null;
  },

  /** All positions of the value, counted from the base. */
  indexes(content: Value, value: Value = null, base: Value = null): Value {
    const offset = toTruth(base) ? toNumber(base) : 0;
    const elements = typeof content === "string" ? content.split("") : content;
    return isList(elements) ? positionsOf(elements, value).map((position) => position + offset) : null;
  },

  join(list: Value, separator?: Value): Value {
    if (!isFilledList(list)) return null;
    const texts = list.map((element) => (element === null ? "" : toText(element)));
    return texts.join(separator === undefined ? "," : toText(separator));
  },

  getAt,
  first: (list: Value) => (isFilledList(list) ? list[0] : null),
  last: (list: Value) => (isFilledList(list) ? list[list.length - 1] : null),

  unique: (list: Value) =>
    isList(list) ? [...new Set(list)].filter((element) => !Number.isNaN(element)) : null,
};

/** Positions are counted from 1, or from the end when negative. */
function getAt(list: Value, position: Value = null): Value {
  if (!isFilledList(list)) return null;
  if (isList(position)) return position.map((each) => getAt(list, each));
  const place = toNumber(position);
  return list[place < 0 ? list.length + place : place - 1] ?? null;
}

function positionsOf(list: readonly Value[], value: Value): number[] {
  return list.flatMap((element, position) => (looselyEqual(element, value) ? [position] : []));
}
