import type { KeyMapRow, Repeater } from "../templates/KeyMapRow";
import { NAME } from "../templates/namesOrValues";
import { removeKeyIndices } from "../text/strings";
import { isRepeated, keyInRow } from "./rowsOfKeys";

/** A template's repeaters without those to size charts: these take their blocks from a matrix, and store what is measured. */
export function repeatersOfValues({
  repeaters = [],
  keyMap = [],
}: {
  repeaters?: readonly Repeater[];
  keyMap?: readonly KeyMapRow[];
}): Repeater[] {
  if (!repeaters.length) return [];
  const keys = new Set(keyMap.map(({ key }) => key));
  const isMeasured = (target: string) => keys.has(`${target}.sizes.measurements._`);
  return repeaters.map(({ from, to }) => ({ from, to: to.filter((target) => !isMeasured(target)) }));
}

/** Knows whose data is shown again at other places of a form. Those targets store nothing of their own. */
export class Sources {
  readonly #sources = new Map<string, string>();

  constructor(repeaters: readonly Repeater[]) {
    for (const { from, to } of repeaters)
      for (const target of to) if (!this.#sources.has(target)) this.#sources.set(target, from);
  }

  /** The key that a target shows, both without row indices. The name of an item goes with its value. */
  sourceOf(target: string): string | undefined {
    const value = target.endsWith(NAME) ? this.#sources.get(target.slice(0, -NAME.length)) : undefined;
    return this.#sources.get(target) ?? (value && value + NAME);
  }

  /** Nothing is shown again. */
  get isEmpty(): boolean {
    return this.#sources.size === 0;
  }

  /** Whether a key shows another one's data. */
  isTarget(dataKey: string): boolean {
    return !this.isEmpty && this.sourceOf(removeKeyIndices(dataKey)) !== undefined;
  }

  /** The repeated keys whose values single fields in a part's rows show: "names.name" may show "items.name". */
  shownInRowsOf(part: string): string[] {
    const isIn = (target: string) => target.slice(0, target.lastIndexOf(".")) === part;
    return [...this.#sources].flatMap(([target, source]) =>
      isIn(target) && isRepeated(source) ? source : [],
    );
  }

  /** Whether rows under a path like "tbl.", or anything in them, are a target. */
  showsUnder(path: string): boolean {
    return [...this.#sources.keys()].some((target) => `${target}.`.startsWith(path));
  }

  /** A key whose data another one shows stands for that one. */
  toSource(dataKey: string): string {
    const source = !this.isEmpty && this.sourceOf(removeKeyIndices(dataKey));
    return source ? keyInRow(dataKey, source) : dataKey;
  }
}
