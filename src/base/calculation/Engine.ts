import { removeKeyIndices } from "../text/strings";

interface DataField {
  key: string;
  type: string;
}

/** Knows the data fields of the opened template. */
export class Engine {
  schemaMap: ReadonlyMap<string, DataField> | null = null;

  /** Builds the schema. A key that occurs twice leaves it empty and raises an error. */
  init(keyMap: readonly DataField[]): void {
    this.schemaMap = null;
    const schema = new Map(keyMap.map((field) => [field.key, field]));
    if (schema.size < keyMap.length) throw new Error("Duplicate data-field found in schema.");
    this.schemaMap = schema;
  }

  isValid(): boolean {
    return this.schemaMap !== null;
  }

  getDataFieldType(key: string): string | null {
    return this.schemaMap?.get(removeKeyIndices(key))?.type ?? null;
  }
}
