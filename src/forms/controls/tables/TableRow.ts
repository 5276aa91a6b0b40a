import { record } from "../../../base/records/record";

/** A row of a table: by the key of each column what the document holds for the cell. */
export class TableRow extends record({}, { id: "", undeclared: "keep" }) {}
