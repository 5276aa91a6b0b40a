import { raise } from "../../base/events/raise";
import type { MeasurementControl } from "./controls";
import type { OpenForm } from "./OpenForm";

/** A block's name in braces, within the name of a field. It may hold braces itself. */
const BLOCK = /\{(.*)\}/s;

/** Takes over what changes in the measurement tables of a form. */
export class Measurements {
  constructor(readonly form: OpenForm) {}

  /** One of the table's settings has changed, such as "-format". */
  onSettingChange(table: MeasurementControl, suffix: string, value: unknown): void {
    if (table.dataKey && !this.form.isReadOnly) this.form.values.setValue(table.dataKey + suffix, value);
  }

  /** Fields of a row have changed. A field that names a block stands for the block's place in the table. */
  onChange(
    table: MeasurementControl,
    record: { get(field: string): unknown },
    fields: readonly string[],
  ): void {
    const { dataKey } = table;
    if (!dataKey || this.form.isReadOnly) return;
    const row = table.indexOf(record);
    this.form.changes.during(() => {
      for (const field of fields) {
        for (const place of placesOf(field, table)) {
          this.form.values.setValue(`${dataKey}.${row}.${place}`, record.get(field));
        }
      }
      this.form.repeaters.show(dataKey, table);
    });
  }

  /** Everything in the table may have changed. */
  onUpdate(table: MeasurementControl): void {
    const { dataKey } = table;
    if (!dataKey || this.form.isReadOnly) return;
    this.form.changes.during(() => {
      this.form.document.removeRecords(dataKey);
      this.form.changes.note(`${dataKey}.`);
      for (const [key, value] of valuesUnder(dataKey, table.getValue()))
        this.form.values.setValue(key, value);
      table.saveMetaData?.();
      this.form.repeaters.show(dataKey, table);
    });
  }
}

function placesOf(field: string, table: MeasurementControl): string[] {
  const name = BLOCK.exec(field)?.[1];
  if (name === undefined) return [field];

  const isShared = field.endsWith(".spec");
  const nameOf = (block: string) => (isShared && table.specNameOf?.(block)) || block;
  const places = table.getBlocks().flatMap((block, at) => (nameOf(block) === name ? [at] : []));
  if (places.length === 0)
    raise({ msg: "Invalid measurement table change operation.", sourceClass: "Measurements" });
  return places.map((place) => field.replace(BLOCK, String(place)));
}

/** Rows hold values and further lists of rows; each value has a key of its own. */
function* valuesUnder(key: string, value: unknown): Generator<[key: string, value: unknown]> {
  if (!Array.isArray(value)) {
    yield [key, value];
    return;
  }
  for (const [position, row] of value.entries()) {
    for (const [name, member] of Object.entries(row ?? {}))
      yield* valuesUnder(`${key}.${position}.${name}`, member);
  }
}
