import type { Entity } from "../../../base/records/Entity";

/** A record, in a list or in a tree. */
export interface RecordRow<R extends Entity = Entity> {
  readonly kind: "record";
  readonly key: string;
  readonly record: R;
  readonly depth: number;
  readonly isLeaf: boolean;
  readonly isOpen: boolean;
  /** For each level of a tree, down to the row's own, whether a later sibling follows. */
  readonly lines: string;
}

/** The header of a group. */
export interface GroupRow<R extends Entity = Entity> {
  readonly kind: "group";
  readonly key: string;
  readonly value: unknown;
  readonly records: readonly R[];
  readonly isOpen: boolean;
}

/** The summaries at the end of a group. */
export interface SummaryRow<R extends Entity = Entity> {
  readonly kind: "summary";
  readonly key: string;
  readonly records: readonly R[];
}

export type Row<R extends Entity = Entity> = RecordRow<R> | GroupRow<R> | SummaryRow<R>;
