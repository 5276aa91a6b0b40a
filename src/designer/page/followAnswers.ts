import { withOtherTexts } from "../../base/templates/movedKeys";
import type { RenamedChoices } from "../../base/templates/renamedButtons";
import { removeKeyIndices } from "../../base/text/strings";
import { groupBy } from "../../base/values/groupBy";
import { isSameData } from "../../base/values/isSameData";
import type { Template } from "../../data/templates/Template";
import { namesFieldAndValue } from "./followSetting";

type ConditionalStyle = Template["conditionalStyles"][number];
type Naming = Pick<Template, "pages" | "calculations" | "conditionalStyles" | "defaultData">;

/**
 * What a template says of answers that are called otherwise from now on: formulas and rules ask for them, shortcuts enter them,
 * new documents begin with them.
 */
export function followAnswers(template: Naming, renamed: RenamedChoices): Naming {
  const { pages, calculations, conditionalStyles, defaultData } = template;
  const nameOf = (key: string, name: unknown) =>
    renamed.get(removeKeyIndices(key))?.get(String(name)) ?? name;
  return {
    pages: withOtherTexts(pages, (text, name) => {
      const [, key, answer] = (namesFieldAndValue(name) && /^([^:]+):(.+)$/s.exec(text)) || [];
      return key ? `${key}:${nameOf(key, answer)}` : withAnswers(text, renamed);
    }),
    calculations: withOtherTexts(calculations, (text) => withAnswers(text, renamed)),
    conditionalStyles: joined(conditionalStyles.flatMap((style) => followStyle(style, renamed))),
    defaultData: defaultData.map((set) => ({
      ...set,
      data: set.data.map((entry) => ({ ...entry, v: nameOf(entry.k, entry.v) })),
    })),
  };
}

/** A rule asks several fields for their value. Where only some have other answers by now, these get a rule of their own. */
function followStyle(style: ConditionalStyle, renamed: RenamedChoices): ConditionalStyle[] {
  const { rule: formula = "", fields: asked } = style;
  const rules = groupBy(asked, (field) => withAnswers(formula, renamed, [field]));
  if (!rules.size) return [{ ...style, rule: withAnswers(formula, renamed) }];
  return Array.from(rules, ([rule, fields]) => ({ ...style, rule, fields }));
}

/** Rules that have become the same are one again. */
function joined(styles: readonly ConditionalStyle[]): ConditionalStyle[] {
  const joint: ConditionalStyle[] = [];
  for (const style of styles) {
    const last = joint.at(-1);
    if (last && isSameData({ ...last, fields: [] }, { ...style, fields: [] }))
      joint[joint.length - 1] = { ...last, fields: [...last.fields, ...style.fields] };
    else joint.push(style);
  }
  return joint;
}

const TEXT = String.raw`'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"`;
const FIELD = String.raw`\{[^{}]+\}|\bvalue\b`;
const SAME = String.raw`\s*[!=]==?\s*`;
/** As in "{result} == 'Passed'", "'Passed' == {result}" and "count({tests.result}, 'Passed')". */
export const COMPARED = new RegExp(
  `(${FIELD})(${SAME}|\\s*,\\s*)(${TEXT})|(${TEXT})(${SAME})(${FIELD})`,
  "g",
);

/** @param ownKeys the fields that a formula calls "value" */
function withAnswers(formula: string, renamed: RenamedChoices, ownKeys: readonly string[] = []): string {
  const follow = (field: string, text: string) => {
    const keys = field === "value" ? ownKeys : [removeKeyIndices(field.slice(1, -1))];
    const names = keys.flatMap((key) => [...(renamed.get(key) ?? [])]);
    const [, next] = names.find(([name]) => quoted(name, text[0]) === text) ?? [];
    return next === undefined ? text : quoted(next, text[0]);
  };
  return formula.replace(COMPARED, (_, field, sign, text, firstText, firstSign, lastField) =>
    field ? field + sign + follow(field, text) : follow(lastField, firstText) + firstSign + lastField,
  );
}

function quoted(text: string, mark: string): string {
  return mark + text.replaceAll("\\", "\\\\").replaceAll(mark, `\\${mark}`) + mark;
}
