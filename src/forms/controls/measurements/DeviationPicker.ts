import { roundTo } from "../../../base/numbers/decimals";
import type { MeasurementTable } from "./MeasurementTable";
import type { BlockCell } from "./nextNumberCell";

interface Step {
  text: string;
  value: number;
}

const decimals: readonly Step[] = [
  { text: "-0.5", value: -0.5 },
  { text: "-0.1", value: -0.1 },
  { text: "0", value: 0 },
  { text: "+0.1", value: 0.1 },
  { text: "+0.5", value: 0.5 },
];

const fractions: readonly Step[] = [
  { text: "-1/2", value: -0.5 },
  { text: "-1/8", value: -0.125 },
  { text: "0", value: 0 },
  { text: "+1/8", value: 0.125 },
  { text: "+1/2", value: 0.5 },
];

/** Counts the value of one cell up and down in steps, so that nothing need be typed. */
export class DeviationPicker {
  constructor(
    readonly table: MeasurementTable,
    readonly cell: BlockCell,
    /** The element that shows the cell. */
    readonly at: Element,
  ) {}

  get steps(): readonly Step[] {
    return this.table.format === "imperial" ? fractions : decimals;
  }

  /** A cell without a number begins at zero. False when the cell can't be changed. */
  start(): boolean {
    const { grid, record, column } = this.cell;
    if (!grid.editing.mayEdit(record, column, "code")) return false;
    if (typeof column.value(record) !== "number") this.#write(0);
    return true;
  }

  add({ value }: Step): void {
    const { record, column } = this.cell;
    this.#write(value === 0 ? 0 : roundTo(Number(column.value(record) ?? 0) + value, 3));
  }

  #write(value: number): void {
    const { grid, record, column } = this.cell;
    grid.editing.change(record, column, value);
  }
}
