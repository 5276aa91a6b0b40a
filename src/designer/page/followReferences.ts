import { withConvertedChoices } from "../../base/calculation/convertedChoices";
import type { DataEntry } from "../../base/entries/DataEntry";
import { placesOfValue, withConverted } from "../../base/templates/convertedKeys";
import { followKey, idsIn, type MovedKeys, withOtherTexts } from "../../base/templates/movedKeys";
import type { PageComponent } from "../../base/templates/PageComponent";
import { buttonIds, renamedButtons } from "../../base/templates/renamedButtons";
import type { Translations } from "../../base/templates/translations";
import { walkPages } from "../../base/templates/walkPages";
import type { Template } from "../../data/templates/Template";
import { followAnswers } from "./followAnswers";
import { followIds } from "./followIds";
import { followInBraces, followSetting } from "./followSetting";

/**
 * What a template says of its fields, once its pages have changed: buttons, lists, formulas, rules, sources, titles, first
 * values, files and translations stay with a field that was moved or got another key.
 */
export function followReferences(
  template: Template,
  before: readonly PageComponent[],
  pages: readonly PageComponent[],
): Partial<Template> {
  const { data, translation, buttons } = template.lastIds;
  const keys = followIds(data, idsIn(before), idsIn(pages));
  const paths = followIds(translation, idsIn(before, "translation"), idsIn(pages, "translation"));
  const followed = keys.moved && withKeys(template, pages, keys.moved);
  const { translations = template.translations } = followed ?? {};
  const { calculations, conditionalStyles, defaultData } = template;
  const names = followIds(buttons, buttonIds(before), buttonIds(pages));
  const answers = renamedButtons(names.moved ?? [], pages);
  return {
    usedKeys: [...new Set([...template.usedKeys, ...walkPages(before, ({ key }) => key)])],
    lastIds: { data: keys.lastIds, translation: paths.lastIds, buttons: names.lastIds },
    ...followed,
    ...(answers.size &&
      followAnswers(
        { pages: [...pages], calculations, conditionalStyles, defaultData, ...followed },
        answers,
      )),
    ...(paths.moved && { translations: withIds(translations, paths.moved) }),
  };
}

/**
 * What a template says of its fields' values, in the words of the kinds that these are of now: a field was converted, or one
 * of another kind has taken the key of one that was deleted.
 */
export function followConverted(template: Template): Partial<Template> {
  const { keyMap, pages, titleTpl, fileTpl, calculations, translations, conditionalStyles } = template;
  const places = keyMap.flatMap(({ key }) => placesOfValue(key).map((place) => ({ key: place })));
  const moved = withConverted(undefined, places, keyMap);
  if (!moved) return {};
  const named = { pages, titleTpl, fileTpl, calculations, translations, conditionalStyles };
  const variables = template.getCalculationVariables();
  const convert = withConvertedChoices(keyMap);
  return {
    ...withOtherTexts(named, (text) => followInBraces(moved, text, variables)),
    defaultData: template.defaultData.map((set) => ({ ...set, data: convert(set.data) })),
  };
}

function withKeys(template: Template, pages: readonly PageComponent[], moved: MovedKeys): Partial<Template> {
  const { thumbnailKey, titleTpl, fileTpl, calculations, translations, lists } = template;
  const variables = template.getCalculationVariables();
  const follow = (key: string) => followKey(moved, key);
  const within = (text: string) => followInBraces(moved, text, variables);
  const keys = new Map<unknown, string | undefined>(
    walkPages(pages, (component, _keys, _names, key) => [component, key] as const),
  );
  const listTypes = new Map<unknown, string>(lists.map(({ key, type }) => [key, type]));
  return {
    pages: withOtherTexts([...pages], (text, name, component) => {
      const owner = { key: keys.get(component), listType: listTypes.get(component.itemId) };
      return followSetting(moved, [name, text], owner, variables);
    }),
    ...withOtherTexts({ titleTpl, fileTpl, calculations, translations }, within),
    thumbnailKey: thumbnailKey && follow(thumbnailKey),
    attachments: withOtherTexts(template.attachments, (text, name) =>
      ["keys", "filter"].includes(name) ? follow(text) : text,
    ),
    conditionalStyles: withOtherTexts(template.conditionalStyles, (text, name) =>
      name === "fields" ? follow(text) : within(text),
    ),
    repeaters: withOtherTexts(template.repeaters, follow),
    defaultData: template.defaultData.map((set) => ({ ...set, data: followValues(moved, set.data) })),
  };
}

/** How the keys end of several choices, and of what is stored beside a chosen item. */
const BESIDE_VALUE = /(?:\.\d+\._)?(?:-(?:display|filter))?$/;

/** A field can take the key of one that was deleted: what the set still had for that gives way. */
function followValues(moved: MovedKeys, data: readonly DataEntry[]): DataEntry[] {
  const followed = data.map((entry) => ({ ...entry, k: followValue(moved, entry.k) }));
  const fieldAt = (key: string) => key.replace(BESIDE_VALUE, "");
  const taken = new Set(followed.flatMap(({ k }, at) => (k === data[at].k ? [] : fieldAt(k))));
  return followed.filter(({ k }, at) => k !== data[at].k || !taken.has(fieldAt(k)));
}

/** A value stays where it is when its field has moved into a repeated part or out of one: no row is named for it. */
function followValue(moved: MovedKeys, key: string): string {
  const next = followKey(moved, key);
  return next.split(".").length === key.split(".").length ? next : key;
}

function withIds(translations: Translations, renamed: MovedKeys): Translations {
  const follow = (entries: Translations[string]) =>
    entries.map((entry) => ({ ...entry, k: renamed.get(entry.k) ?? entry.k }));
  return Object.fromEntries(
    Object.entries(translations).map(([language, entries]) => [language, follow(entries)]),
  );
}
