import type { DataEntry } from "../entries/DataEntry";
import { isInRow } from "../entries/dataKeys";
import { firstValues } from "../entries/firstContents";
import type { KeyMapRow, Repeater } from "../templates/KeyMapRow";
import { repeatersOfValues } from "./Sources";

interface RepeatingTemplate {
  readonly keyMap: readonly KeyMapRow[];
  readonly repeaters?: readonly Repeater[];
}

/**
 * What a document shows where fields outside of rows repeat others: nothing is stored there.
 * @param isWanted tells by the data key which of them count
 */
export function repeatedValues(
  data: readonly DataEntry[],
  template: RepeatingTemplate,
  isWanted: (key: string) => boolean = () => true,
): DataEntry[] {
  const repeaters = repeatersOfValues(template);
  if (!repeaters.length) return [];
  return firstValues(data.filter(({ k }) => !isInRow(k))).flatMap(({ k, v }) =>
    repeaters.flatMap(({ from, to }) => {
      const rest = k.slice(from.length);
      const keys = k.startsWith(from) && /^(?:$|[.-])/.test(rest) ? to.map((target) => target + rest) : [];
      return keys.filter((key) => !isInRow(key) && isWanted(key)).map((key) => ({ k: key, v }));
    }),
  );
}
