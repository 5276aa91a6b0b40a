import { followKey, type MovedKeys, movedKeys, withOtherKeys } from "../../base/templates/movedKeys";
import type { PageComponent } from "../../base/templates/PageComponent";
import { replaceReferences } from "../../base/templates/translateKeys";
import type { Translations } from "../../base/templates/translations";
import type { Template } from "../../data/templates/Template";

/** Settings of components that name another field by its key, and those that have keys in braces. */
const keySettings = ["destination", "linkKey", "batchPluckKey", "pagesTotalKey", "blockDataListT"];
const textSettings = ["foreignKeyTpl", "contentTpl"];

/**
 * What a template says of its fields, for the pages that it is about to get: buttons, formulas, rules, sources, titles, first
 * values and translations stay with a field that was moved or got another key.
 */
export function followReferences(template: Template, pages: readonly PageComponent[]): Partial<Template> {
  const moved = movedKeys(template.pages, pages);
  const renamed = movedKeys(template.pages, pages, "translation");
  return {
    ...(moved && withKeys(template, pages, moved)),
    ...(renamed && { translations: withIds(template.translations, renamed) }),
  };
}

function withKeys(template: Template, pages: readonly PageComponent[], moved: MovedKeys): Partial<Template> {
  const { thumbnailKey, titleTpl, fileTpl } = template;
  const variables = template.getCalculationVariables();
  const follow = (key: string) => followKey(moved, key);
  const within = (text: string) =>
    replaceReferences(text, (name) => (variables.includes(name) ? name : follow(name)));
  return {
    pages: withOtherKeys(withOtherKeys([...pages], keySettings, follow), textSettings, within),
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
    defaultData: template.defaultData.map((set) => ({
      ...set,
      data: set.data.map((entry) => ({ ...entry, k: followValue(moved, entry.k) })),
    })),
  };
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
