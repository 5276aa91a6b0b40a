import { record } from "../../../base/records/record";

/** A line of a table of blocks: its own fields, and the values of each block under keys such as "items.{A}._". */
export class BlockRow extends record({}, { undeclared: "keep" }) {}
