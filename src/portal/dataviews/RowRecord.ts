import { record } from "../../base/records/record";

/** A row of a data view in a grid. What it holds, the data view decides. */
export class RowRecord extends record({}, { undeclared: "keep" }) {}
