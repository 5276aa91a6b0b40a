import type { DataEntry } from "../../base/entries/DataEntry";
import { followKey, idsIn, type MovedKeys, withOtherKeys } from "../../base/templates/movedKeys";
import type { PageComponent } from "../../base/templates/PageComponent";
import { replaceReferences } from "../../base/templates/translateKeys";
import type { Translations } from "../../base/templates/translations";
import { walkPages } from "../../base/templates/walkPages";
import type { Template } from "../../data/templates/Template";
import { followIds } from "./followIds";

/** Settings of components that name another field by its key, and those that have keys in braces. */
const keySettings = ["destination", "linkKey", "batchPluckKey", "pagesTotalKey", "blockDataListT"];
const textSettings = ["foreignKeyTpl", "contentTpl"];
/** Where a list takes its items from: fields of the same form, unless a data view gives them. */
const listSettings = ["dataListT", "dataListV", "dataListF"];

/**
 * What a template says of its fields, once its pages have changed: buttons, lists, formulas, rules, sources, titles, first
 * values, files and translations stay with a field that was moved or got another key.
 */
export function followReferences(
  template: Template,
  before: readonly PageComponent[],
  pages: readonly PageComponent[],
): Partial<Template> {
  const { data, translation } = template.lastIds;
  const keys = followIds(data, idsIn(before), idsIn(pages));
  const paths = followIds(translation, idsIn(before, "translation"), idsIn(pages, "translation"));
  return {
    usedKeys: [...new Set([...template.usedKeys, ...walkPages(before, ({ key }) => key)])],
    lastIds: { data: keys.lastIds, translation: paths.lastIds },
    ...(keys.moved && withKeys(template, pages, keys.moved)),
    ...(paths.moved && { translations: withIds(template.translations, paths.moved) }),
  };
}

function withKeys(template: Template, pages: readonly PageComponent[], moved: MovedKeys): Partial<Template> {
  const { thumbnailKey, titleTpl, fileTpl } = template;
  const variables = template.getCalculationVariables();
  const follow = (key: string) => followKey(moved, key);
  const within = (text: string) =>
    replaceReferences(text, (name) => (variables.includes(name) ? name : follow(name)));
  const offersDataView = ({ itemId }: { itemId?: unknown }) =>
    template.lists.some(({ key, type }) => key === itemId && type === "dataview");
  const withLists = withOtherKeys([...pages], listSettings, follow, offersDataView);
  return {
    pages: withOtherKeys(withOtherKeys(withLists, keySettings, follow), textSettings, within),
    attachments: withOtherKeys(template.attachments, ["keys", "filter"], follow),
    thumbnailKey: thumbnailKey && follow(thumbnailKey),
    titleTpl: titleTpl && within(titleTpl),
    fileTpl: fileTpl && within(fileTpl),
    calculations: template.calculations.map((each) => ({
      ...each,
      formula: each.formula && within(each.formula),
      display: each.display && within(each.display),
    })),
    conditionalStyles: template.conditionalStyles.map((each) => ({
      ...each,
      rule: each.rule && within(each.rule),
      fields: each.fields.map(follow),
    })),
    repeaters: template.repeaters.map(({ from, to }) => ({ from: follow(from), to: to.map(follow) })),
    defaultData: template.defaultData.map((set) => ({ ...set, data: followValues(moved, set.data) })),
  };
}

/** A field can take the key of one that was deleted: what the set still had for that gives way. */
function followValues(moved: MovedKeys, data: readonly DataEntry[]): DataEntry[] {
  const followed = data.map((entry) => ({ ...entry, k: followValue(moved, entry.k) }));
  const taken = new Set(followed.flatMap(({ k }, at) => (k === data[at].k ? [] : k)));
  return followed.filter(({ k }, at) => k !== data[at].k || !taken.has(k));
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
