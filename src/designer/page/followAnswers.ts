import { withOtherTexts } from "../../base/templates/movedKeys";
import type { RenamedChoices } from "../../base/templates/renamedButtons";
import { removeKeyIndices } from "../../base/text/strings";
import type { Template } from "../../data/templates/Template";
import { namesFieldAndValue } from "./followSetting";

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
    conditionalStyles: conditionalStyles.map((style) =>
      withOtherTexts(style, (text) => withAnswers(text, renamed, style.fields)),
    ),
    defaultData: defaultData.map((set) => ({
      ...set,
      data: set.data.map((entry) => ({ ...entry, v: nameOf(entry.k, entry.v) })),
    })),
  };
}

const TEXT = String.raw`'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"`;
const FIELD = String.raw`\{[^{}]+\}|\bvalue\b`;
const SAME = String.raw`\s*[!=]==?\s*`;
/** As in "{result} == 'Passed'", "'Passed' == {result}" and "count({tests.result}, 'Passed')". */
const COMPARED = new RegExp(`(${FIELD})(${SAME}|\\s*,\\s*)(${TEXT})|(${TEXT})(${SAME})(${FIELD})`, "g");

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
