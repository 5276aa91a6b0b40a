/*
 * Turns a template's translations into rows for editing and back again. The texts found in the
 * pages come first, because they decide which translations get rows and what original stands
 * beside them. Rows and stored translations meet through the path, which joins component id and
 * property on the way in and is split again on the way out.
 */
import { text } from "../../../base/records/fields";
import { record } from "../../../base/records/record";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { translatableProperties } from "../../../base/templates/translatableProperties";
import type { Translation, Translations } from "../../../base/templates/translations";
import { walkPages } from "../../../base/templates/walkPages";
import { componentCatalog } from "../../catalog/componentCatalog";

/** One text of a template. Its translations are further members, named by `fieldOf`. */
export class TranslationRow extends record(
  {
    /** The component's id, a vertical bar and the property. */
    path: text(""),
    /** The text as the template has it. */
    name: text(""),
  },
  { undeclared: "keep" },
) {}

/** By component id, the texts that can be translated, by property. */
export type Originals = ReadonlyMap<string, Readonly<Record<string, string>>>;

/**
 * The prefix keeps a language apart from `path` and `name` in the same row: "de" becomes "tr-de".
 */
export function fieldOf(language: string): string {
  return `tr-${language}`;
}

/**
 * Cuts off as many characters as the bare prefix has, without checking them, so the field must
 * come from `fieldOf`.
 */
export function languageOf(field: string): string {
  return field.slice(fieldOf("").length);
}

/** What a box holds comes before the box. */
export function originalsOf(pages: readonly PageComponent[]): Originals {
  const originals = new Map<string, Record<string, string>>();
  const note = (component: PageComponent, id: string | undefined) => {
    // A type that the catalog doesn't know offers nothing, so its texts are passed over.
    const offered = Object.keys(componentCatalog.get(component.xtype)?.configs ?? {});
    const texts = offered.flatMap((name) => {
      const text = translatableProperties.includes(name) && component[name];
      // Whatever converts to a number is left out: "12", but also an empty or blank text, which
      // converts to 0.
      return typeof text === "string" && Number.isNaN(Number(text)) ? [[name, text] as const] : [];
    });
    // Where an id occurs twice, the component visited first keeps it.
    if (id && texts.length > 0 && !originals.has(id)) originals.set(id, Object.fromEntries(texts));
  };
  walkPages(pages, (component, _keys, _names, id) => note(component, id), {
    ids: "translation",
    childrenFirst: true,
  });
  return originals;
}

/** First the texts that have a translation, then all others. */
export function convertTranslationsToData(
  translations: Translations,
  originals: Originals,
): TranslationRow[] {
  // Keyed by path, so that all languages of a text share one row; the order of insertion becomes
  // the order of the rows.
  const rows = new Map<string, Record<string, unknown>>();
  const rowFor = (id: string, property: string) => {
    const path = `${id}|${property}`;
    // The name stays undefined if the component is still there but no longer has this text.
    const row = rows.get(path) ?? { path, name: originals.get(id)?.[property] };
    rows.set(path, row);
    return row;
  };
  for (const [language, entries] of Object.entries(translations)) {
    const field = fieldOf(language);
    // Entries of components without originals are dropped, and an empty translation creates no
    // row.
    for (const { k, tr } of entries.filter((entry) => originals.has(entry.k)))
      for (const property in tr) if (tr[property]) rowFor(k, property)[field] = tr[property];
  }
  // Rows that exist already keep their place; only the missing ones are appended.
  for (const [id, texts] of originals) for (const property in texts) rowFor(id, property);
  return Array.from(rows.values(), (row) => new TranslationRow(row));
}

/** A language without any text is left out. */
export function convertDataToTranslations(
  rows: readonly TranslationRow[],
  languages: readonly string[],
): Translations {
  // Split once for all languages; the index matches that of `rows`.
  const places = rows.map(placeOf);
  const translations: Translations = {};
  for (const language of languages) {
    const field = fieldOf(language);
    const entries = new Map<string, Translation>();
    rows.forEach((row, at) => {
      const text = row.get(field);
      // A cleared translation is thus not stored at all.
      if (!text) return;
      const { id, property } = places[at];
      const entry = entries.get(id) ?? { k: id, tr: {} };
      entry.tr[property] = text;
      entries.set(id, entry);
    });
    if (entries.size > 0) translations[language] = [...entries.values()];
  }
  return translations;
}

/**
 * False for a row that exists only because of a translation whose original text is gone.
 */
export function isTranslatable(row: TranslationRow, originals: Originals): boolean {
  const { id, property } = placeOf(row);
  return originals.get(id)?.[property] !== undefined;
}

function placeOf({ path }: TranslationRow): { id: string; property: string } {
  // The last bar counts, since an id may contain one: "a|b|title" gives the id "a|b" and the
  // property "title".
  const bar = path.lastIndexOf("|");
  return { id: path.slice(0, bar), property: path.slice(bar + 1) };
}
