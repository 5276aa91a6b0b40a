import { transferKey } from "../../base/text/strings";

/** The data key that a key of the template means for a component in a row. A key outside of its rows stays as it is. */
export function keyInRow(rowPath: string, templateKey: string): string {
  const levels = templateKey.split(".").length - 1;
  const shared = rowPath.split(".").slice(0, 2 * levels);
  return transferKey(shared.join("."), templateKey);
}
