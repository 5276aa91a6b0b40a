import { labelOf } from "../../src/base/templates/fieldName.ts";
import { fieldsIn } from "../../src/base/templates/fieldValues.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import { componentsByKey } from "../../src/base/templates/walkPages.ts";
import { withSingleBlanks } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { derivedKeys } from "../contents/refreshDerived.ts";
import { asOneField, isFileField } from "../exports/fieldsOf.ts";
import type { Import } from "../records/Import.ts";
import type { Template } from "../records/Template.ts";

interface ImportedField extends KeyMapRow {
  /** Its labels in other languages. */
  translated: string[];
}

/**
 * The fields that a column can fill: those that lie in no repeated part, hold no table, and that no formula works out. They are
 * labelled as on the page.
 */
export function importedFields(template: Template): ImportedField[] {
  const isDerived = derivedKeys(template);
  const components = componentsByKey(template.pages);
  const translations = groupBy(Object.values(template.translations ?? {}).flat(), ({ k }) => k);
  return fieldsIn(template.keyMap)
    .filter((field) => !isFileField(field) && !isDerived(field.key))
    .map(asOneField)
    .filter(({ key }) => !key.includes(".") && components.get(key)?.xtype !== "flextable")
    .map((field) => {
      const component = components.get(field.key);
      const translated = translations.get(field.key)?.map(({ tr }) => labelOf({ xtype: "", ...tr })) ?? [];
      return { ...field, label: (component && labelOf(component)) || field.label, translated };
    });
}

/** What a header calls each field: by its name, or else its label, or by its key where another one is called so. */
export function headsOf(fields: readonly ImportedField[]): string[] {
  const fieldOf = fieldsByHead(fields);
  return fields.flatMap((field) => {
    const heads = [field.name, field.label, field.key];
    return heads.find((head) => head && fieldOf(head) === field) ?? [];
  });
}

/** The field that each column fills. A header names it by name, label or key, unless the map says what it stands for. */
export function fieldsOfColumns(
  heads: readonly string[],
  fields: readonly ImportedField[],
  map: Import["map"] = [],
): (ImportedField | undefined)[] {
  const fieldOf = fieldsByHead(fields);
  const byKey = firstByName(fields, ({ key }) => [key]);
  const targets = firstByName(map, ({ sourceKey }) => [sourceKey]);
  const mapped = heads.map((head) => {
    const { targetKey = "" } = targets.get(plain(head)) ?? {};
    return byKey.get(plain(targetKey.replace(/\._$/, "")));
  });
  const named = heads.map((head, index) => {
    const field = fieldOf(head);
    return mapped[index] ?? (mapped.includes(field) ? undefined : field);
  });
  // Two values for one field would leave a choice to whoever opens the document.
  return named.map((field, index) => (named.indexOf(field) === index ? field : undefined));
}

function fieldsByHead(fields: readonly ImportedField[]): (head: string) => ImportedField | undefined {
  const found = (["name", "key", "label", "translated"] as const).map((member) =>
    firstByName(fields, (field) => [field[member]].flat()),
  );
  return (head) => found.flatMap((named) => named.get(plain(head)) ?? [])[0];
}

/** Of several things with one name, the first. */
function firstByName<T>(
  things: readonly T[],
  namesOf: (thing: T) => (string | null | undefined)[],
): ReadonlyMap<string, T> {
  const found = new Map<string, T>();
  for (const thing of things)
    for (const name of namesOf(thing).filter(Boolean).map(plain))
      if (!found.has(name)) found.set(name, thing);
  return found;
}

/** Names are the same in any case and normal form, however they are broken into lines. */
function plain(name: string | null | undefined): string {
  return withSingleBlanks(name ?? "")
    .normalize()
    .toLowerCase();
}
