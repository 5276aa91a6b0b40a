import { isList, type Value } from "../values";
import { hasPart } from "./texts";

/** Functions that look through all their arguments, and through lists at any depth. */
export const searchFunctions = {
  any: hasValue,
  atLeastOne: hasValue,
  anyLike: search((element, needle) => hasPart(element, needle, true)),
  anyContains: search((element, needle) => hasPart(element, needle, false)),
  anyMatch: search((element, needle) => element === needle),
};

function hasValue(...given: Value[]): boolean {
  return given.some((value) =>
    isList(value) ? hasValue(...value) : value !== null && value !== "" && value !== false,
  );
}

/** The last argument is what is looked for. */
function search(fits: (element: Value, needle: Value) => boolean): (...given: Value[]) => Value {
  return (...given) => {
    const needle = given.pop() ?? null;
    const isIn = (value: Value): boolean => (isList(value) ? value.some(isIn) : fits(value, needle));
    return given.some(isIn);
  };
}
