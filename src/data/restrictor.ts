import { type Field, text } from "../base/records/fields";
import { Restrictor, type Segments } from "../base/templates/restrictor";

type Schema = Parameters<typeof Restrictor.check>[1];
type SchemaOf = (record: { templateId?: string }) => Schema;

/**
 * Which documents something applies to. Administrators write it as text, and so the record holds it; the server gets
 * it in parts. With a data schema, the text has the names of fields.
 */
export function restrictor(schemaOf: SchemaOf = () => undefined): Field<string | undefined> {
  return text(undefined, {
    read: (raw, data) => Restrictor.converter(raw as Segments | null, schemaOf(data)),
    // That there is none has to reach the server, too, or the old one would stay.
    write: (typed, record) =>
      typeof typed === "string" ? Restrictor.serializer(typed, schemaOf(record)) : null,
    checks: [(typed, data) => Restrictor.check(typed, schemaOf(data))],
  });
}
