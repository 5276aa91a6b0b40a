import type { DataEntry } from "../entries/DataEntry";
import { firstValues } from "../entries/firstContents";
import { removeKeyIndices, transferKey } from "../text/strings";
import { presentValues } from "./convertedChoices";
import type { FormTemplate } from "./Derived";
import { repeatersOfValues } from "./Sources";

/**
 * What a document shows where fields repeat others, in the same rows or outside of all: nothing is stored there.
 * @param isWanted tells by the data key which of them count
 */
export function repeatedValues(
  data: readonly DataEntry[],
  template: FormTemplate,
  isWanted: (key: string) => boolean = () => true,
): DataEntry[] {
  const repeaters = repeatersOfValues(template);
  if (!repeaters.length) return [];
  const repeated = firstValues(data).flatMap(({ k, v }) => {
    const field = removeKeyIndices(k);
    return repeaters.flatMap(({ from, to }) => {
      const rest = field.slice(from.length);
      if (!field.startsWith(from) || !/^(?:$|[.-])/.test(rest)) return [];
      const keys = to.filter((target) => depth(target) === depth(from)).map((target) => target + rest);
      return keys.map((key) => ({ k: transferKey(k, key), v })).filter((entry) => isWanted(entry.k));
    });
  });
  // One of the two can hold several choices, and the other one a single value.
  return presentValues(template.keyMap)(repeated);
}

function depth(key: string): number {
  return key.split(".").length;
}
