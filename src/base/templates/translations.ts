import { copyPages } from "./copyPages";
import { findPageComponents, firstOf } from "./findPageComponents";
import type { PageComponent } from "./PageComponent";
import { translatableProperties } from "./translatableProperties";
import { walkPages } from "./walkPages";

/** The texts of one component in one language. */
export interface Translation {
  /** The component's path: the keys above, each with a dot, then its own key or item id. */
  k: string;
  tr: Record<string, unknown>;
}

/** By language code. */
export type Translations = Record<string, Translation[]>;

/** A copy of the pages in the given language, as far as it is translated. */
export function getPagesTranslated(
  pages: readonly PageComponent[],
  translations: Translations,
  language: string | null | undefined,
): PageComponent[] {
  const copy = copyPages(pages);
  const entries = (language && Object.hasOwn(translations, language) && translations[language]) || [];
  const found = findPageComponents(
    copy,
    entries.map(({ k }) => k),
  );
  for (const { k, tr } of entries) Object.assign(firstOf(found.get(k)) ?? {}, tr);
  return copy;
}

/** The translations, completed with each text that a language lacks; under "new" all texts as they are. */
export function getTranslations(pages: readonly PageComponent[], translations: Translations): Translations {
  const texts = textsOf(pages);
  return Object.fromEntries(
    Object.entries({ ...translations, new: [] }).map(([language, entries]) => [
      language,
      complete(entries, texts),
    ]),
  );
}

function complete(entries: readonly Translation[], texts: readonly Translation[]): Translation[] {
  const byPath = new Map(entries.map(({ k, tr }) => [k, { k, tr: { ...tr } }]));
  for (const { k, tr } of texts) byPath.set(k, { k, tr: { ...tr, ...byPath.get(k)?.tr } });
  return [...byPath.values()].filter(({ tr }) => Object.keys(tr).length);
}

function textsOf(pages: readonly PageComponent[]): Translation[] {
  return walkPages(
    pages,
    (component, _keys, _names, k) => (k ? { k, tr: readableTexts(component) } : undefined),
    {
      ids: "translation",
    },
  );
}

function readableTexts(component: PageComponent): Record<string, unknown> {
  const texts = translatableProperties.map((name) => [name, component[name]] as const);
  return Object.fromEntries(
    texts.filter(([, text]) => typeof text === "string" && Number.isNaN(Number(text))),
  );
}
