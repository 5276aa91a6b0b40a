import { schemaFault } from "../templates/schemaFault";
import { removeKeyIndices } from "../text/strings";

interface DataField {
  key: string;
  type: string;
  format?: string;
}

/** Knows the data fields of the opened template. */
export class Engine {
  schemaMap: ReadonlyMap<string, DataField> | null = null;

  /** Builds the schema. A key that occurs twice leaves it empty and raises an error. */
  init(keyMap: readonly DataField[]): void {
    this.schemaMap = null;
    const fields = new Map(keyMap.map((field) => [field.key, field]));
    if (fields.size < keyMap.length) throw new Error(schemaFault(keyMap));
    this.schemaMap = fields;
  }

  isValid(): boolean {
    return this.schemaMap !== null;
  }

  getDataFieldType(key: string): string | null {
    return this.fieldAt(key)?.type ?? null;
  }

  fieldAt(key: string): DataField | undefined {
    return this.schemaMap?.get(removeKeyIndices(key));
  }
}
