import { buttonKeys, renamedChoices } from "../../src/base/calculation/radioChoices.ts";
import { shownValues } from "../../src/base/calculation/shownValues.ts";
import { DocumentData } from "../../src/base/entries/DocumentData.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { keyOfValue, presentKey } from "../../src/base/templates/convertedKeys.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import { followKey } from "../../src/base/templates/movedKeys.ts";
import { chosenLabels } from "../../src/base/templates/radioButtons.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import { onceFor } from "../../src/base/values/onceFor.ts";
import { comparedAs } from "../../src/base/values/valueOfType.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { itemsOf, type List } from "../records/List.ts";
import type { Template } from "../records/Template.ts";

/** Of each template, so many keys are remembered. */
const MOST_KEYS = 5000;

/** What says how a document reads. */
export interface Readings {
  templates: { get(templateId: string): Template | undefined };
  lists: { get(listId: string): List | undefined };
}

/** A document as the conditions of roles judge it: by what it shows, which can be more than is stored. */
export interface JudgedContent extends FormContent {
  /** One key for all places where a field is or was: conditions can name any, and documents have their values in any. */
  presentKeyOf?: (key: string) => string;
  /** What a field's choices are called by now, by what documents call them. */
  presentNamesAt?: (key: string) => PresentNames | undefined;
  /** What a value means in a field, be it a document's or a condition's. */
  readAt?: (key: string, value: unknown) => unknown;
}

export function judgedContent(
  { templates, lists }: Readings,
  form: Pick<Form, "content" | "attachments">,
): JudgedContent {
  const { content } = form;
  const template = templates.get(content.templateId);
  if (!template) return content;
  const { fieldAt, presentKeyOf } = schemaOf(template);
  const data = shownValues(template)(form);
  return {
    ...content,
    data,
    presentKeyOf,
    presentNamesAt(key) {
      const { type, listId = "" } = fieldAt(key)?.listReference ?? {};
      if (!type) return presentAnswers({ ...content, data }, template, presentKeyOf(key));
      const list = type === "user" ? lists.get(listId) : undefined;
      return list?.valueField ? shortValuesIn(list) : undefined;
    },
    readAt(key, value) {
      const field = fieldAt(key);
      return comparedAs(value, field?.type, field);
    },
  };
}

/** A template's field, by any key that it has had. */
export function fieldAt(template: Template, key: string): KeyMapRow | undefined {
  return schemaOf(template).fieldAt(key);
}

const schemaOf = onceFor(({ keyMap, formerKeys = {} }: Template) => {
  const fields = new Map(keyMap.map((row) => [row.key, row]));
  // Other fields can have the keys by now.
  const moved = new Map(Object.entries(formerKeys).filter(([former]) => !presentKey(fields, former)));
  const presentKeyOf = memoize((key) => keyOfValue(followKey(moved, key)), MOST_KEYS);
  return { presentKeyOf, fieldAt: (key: string) => fields.get(presentKey(fields, presentKeyOf(key)) ?? "") };
});

type PresentNames = ReadonlyMap<unknown, string | readonly string[] | undefined>;

/** Of a list that has short values now. */
const shortValuesIn = onceFor(
  ({ items }: List): PresentNames => new Map(Array.from(itemsOf(items), ({ t, v }) => [t, v] as const)),
);

/** Of a radio group, whose buttons may have got other names since, and have labels. */
function presentAnswers(content: FormContent, template: Template, key: string): PresentNames | undefined {
  if (!buttonKeys(key, template.pages).length) return undefined;
  const document = new DocumentData(content);
  const renamed = firstByKey(renamedChoices(document, template));
  const labelOf = chosenLabels(template.pages ?? []);
  return new Map(
    document.getRecords(key).map(({ k, v }) => {
      const name = renamed.get(k) ?? v;
      return [v, [name, labelOf(key, name) || name].map(String)];
    }),
  );
}
