import { dateFunctions } from "./functions/dates";
import { haversine } from "./functions/haversine";
import { listFunctions } from "./functions/lists";
import { numberFunctions } from "./functions/numbers";
import { samplingFunctions } from "./functions/sampling";
import { searchFunctions } from "./functions/searches";
import { textFunctions } from "./functions/texts";
import type { Value } from "./values";

/** A function of the library. An argument that isn't given is undefined, which differs from null. */
export type LibraryFunction = (...given: Value[]) => Value;

/** All functions that an expression can call. None of them changes what it is given. */
export const library: Readonly<Record<string, LibraryFunction>> = {
  ...numberFunctions,
  ...textFunctions,
  ...listFunctions,
  ...searchFunctions,
  ...dateFunctions,
  ...samplingFunctions,
  haversine,
};
