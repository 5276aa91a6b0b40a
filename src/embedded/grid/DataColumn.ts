import type { ReactNode } from "react";
import { searchFor } from "../../base/text/searchFor";
import { isEmpty } from "../../base/values/isEmpty";
import type { FieldProps } from "../controls/ControlledField";

/** A column of an `AppDataGrid`, whose rows are plain records. */
export interface DataColumn<Row> {
  field: string;
  headerName?: string;
  width?: number;
  minWidth?: number;
  flex?: number;
  /** Where the columns don't fit, it gives way down to this width before the grid scrolls. */
  leastWidth?: number;
  /** Stays in view at the left, or at the right. */
  pinned?: "left" | "right";
  /** What the rows are sorted by; without it, they can't be. Shown as text where the column draws nothing else. */
  value?(row: Row): string | number | undefined;
  render?(row: Row): ReactNode;
  /** The ways to filter by the column; the first is offered first. */
  operators?: readonly FilterOperator<Row>[];
}

/** A text, or a list of them; none while the filter is off. */
export type FilterValue = string | readonly string[] | undefined;

export interface FilterItem {
  id: number;
  field: string;
  operator: OperatorName;
  value?: FilterValue;
}

type OperatorName =
  | "contains"
  | "equals"
  | "is"
  | "after"
  | "before"
  | "starts-with"
  | "ends-with"
  | "is-empty"
  | "is-not-empty";

export type FilterInputProps = FieldProps<FilterValue>;

export interface FilterOperator<Row> {
  name: OperatorName;
  /** Takes the value: a text field by default, nothing where the operator needs none. */
  Input?: ((props: FilterInputProps) => ReactNode) | null;
  /** Without it, the server filters. */
  accepts?(row: Row, value: FilterValue): boolean;
}

export function textOperators<Row>(textOf: (row: Row) => string | undefined): FilterOperator<Row>[] {
  const comparing = (
    name: OperatorName,
    test: (text: string, wanted: string) => boolean,
  ): FilterOperator<Row> => ({
    name,
    accepts: (row, value) => test((textOf(row) ?? "").toLowerCase(), String(value).trim().toLowerCase()),
  });
  return [
    comparing("contains", (text, wanted) => searchFor(wanted)(text)),
    comparing("equals", (text, wanted) => text === wanted),
    comparing("starts-with", (text, wanted) => text.startsWith(wanted)),
    comparing("ends-with", (text, wanted) => text.endsWith(wanted)),
    ...emptinessOperators<Row>((row) => isEmpty(textOf(row))),
  ];
}

export function emptinessOperators<Row>(hasNothing: (row: Row) => boolean): FilterOperator<Row>[] {
  return [
    { name: "is-empty", Input: null, accepts: hasNothing },
    { name: "is-not-empty", Input: null, accepts: (row) => !hasNothing(row) },
  ];
}

export function hasValue(value: FilterValue): value is NonNullable<FilterValue> {
  return value !== undefined && value.length > 0;
}

/** The value of a filter that holds one text. */
export function textOf(value: FilterValue): string {
  return typeof value === "string" ? value : "";
}

const none: readonly string[] = [];

/** The value of a filter that holds several. */
export function listOf(value: FilterValue): readonly string[] {
  return typeof value === "object" ? value : none;
}
