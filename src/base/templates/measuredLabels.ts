import { removeKeyIndices } from "../text/strings";
import { memoize } from "../values/memoize";
import { controlType } from "./controlTypes";
import { fieldLabel } from "./fieldName";
import type { KeyMapRow } from "./KeyMapRow";
import type { PageComponent } from "./PageComponent";
import { translateKey } from "./translateKeys";
import { componentsByKey } from "./walkPages";

interface Fields {
  pages?: readonly PageComponent[];
  keyMap: readonly KeyMapRow[];
}

/** What a row is known by, in a size chart, a table of tests or a matrix. */
const ROW_NAMES = ["mp", "parameter", "label"];

/**
 * Names values in a template's tables of measurements as people find them there: "Deviations in cm", "Sleeve length" and
 * "Red M 2" for "chart.2.sizes.0.measurements.1._". Returns nothing for other values.
 */
export function measuredLabels({ pages, keyMap }: Fields) {
  const tables = componentsByKey(pages, ({ xtype }) => controlType(xtype).isMeasurementTable);
  const labelOf = memoize((table) => fieldLabel({ pages }, table), 100);

  /** @param place the value's key in what `textAt` reads, where its rows can stand elsewhere */
  return (key: string, textAt: (key: string) => unknown, place = key): string[] | undefined => {
    const [steps, places] = [key.split("."), place.split(".")];
    const upTo = (count: number) => steps.slice(0, count).join(".");
    const rowAt = steps.findIndex((_, at) => tables.has(removeKeyIndices(upTo(at))));
    if (rowAt < 0) return undefined;
    const nameOf = (at: number, names: readonly string[]) => {
      const texts = names.map((name) => textAt([...places.slice(0, at + 1), name].join(".")));
      return String(texts.find(Boolean) ?? Number(steps[at]) + 1);
    };
    const [, , block, , piece] = steps.slice(rowAt);
    const labels = [labelOf(upTo(rowAt)), nameOf(rowAt, ROW_NAMES)];
    if (block) {
      const name = nameOf(rowAt + 2, ["name"]).replace(" | ", " "); // the chart has two lines for it
      labels.push(piece ? `${name} ${Number(piece) + 1}` : name);
    }
    const column = translateKey(keyMap, key, "key", "name", false).replace(/.*\./, "");
    return steps.at(-1) === "_" ? labels : [...labels, column];
  };
}
