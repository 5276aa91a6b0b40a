import { Handover } from "../../src/base/calculation/Handover.ts";
import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { Template } from "../templates/Template.ts";
import { DocumentRows, idOf, NameList, RowOrder, RowSchema, withKeys } from "./DocumentRows.ts";
import type { FileRef, Form, FormContent } from "./Form.ts";
import { HidingRules } from "./HidingRules.ts";
import { type KeyMapper, type MergeInput, madeOfAll } from "./mergeForms.ts";
import { mix, nothing } from "./mix.ts";

interface Making extends Pick<MergeInput, "relation" | "target" | "pluck"> {
  origin: Template;
  mapKey: KeyMapper;
  /** Whether the new one gets what rules hide, too. */
  keepsHidden?: boolean;
}

/**
 * Documents as their readers see them, for a new one that is made of them: with all that the new one's template wouldn't say by
 * itself, and without what rules hide that only the origin has.
 * @param begun the new document
 */
export function shownContents<F extends Form | undefined>(
  sources: readonly F[],
  { origin, relation, target, mapKey, pluck, keepsHidden }: Making,
  begun: Pick<FormContent, "begunWith">,
): (FormContent | Extract<F, undefined>)[] {
  const handover = new Handover<FileRef>(origin, target, begun, mapKey);
  const rules = new HidingRules(origin);
  const schema = new RowSchema(origin);
  const takesHidden = keepsHidden || origin.templateId === target.templateId;
  const hiding = sources.map((form) => form && rules.hiddenIn(form));
  // What somebody has entered in one counts before what another only proposes. Rows of several stand behind one another.
  const enteredIn = (form: F, place: number) =>
    (form?.content.data ?? []).flatMap(({ k, v }) =>
      isBlank(v) || isInRow(k) || (!takesHidden && hiding[place]?.(k)) ? [] : mapKey(k),
    );
  const entered = new Set(sources.length > 1 ? sources.flatMap(enteredIn) : []);
  const isMadeOfAll = madeOfAll({ relation, target }, mapKey);
  // A sum has to count them all, also where the new document would propose the same.
  const isCounted = (key: string) => (sources.length > 1 || isInRow(key)) && isMadeOfAll(mapKey(key) ?? "");
  return sources.map((form, place) => {
    const isHidden = hiding[place];
    if (!form || !isHidden) return undefined as Extract<F, undefined>;
    const { content } = form;
    const proposals = handover
      .proposalsIn(content, isCounted)
      .filter(({ k }) => !isHidden(k) && (isCounted(k) || !entered.has(mapKey(k))));
    const whole = handover.translate({ ...content, data: [...content.data, ...proposals] });
    if (takesHidden) return whole;
    const shown = mix(whole, nothing, isHidden);
    // The row that a document is made from is known by its place.
    return pluck ? shown : withoutEmptiedRows(shown, whole, schema);
  });
}

function withoutEmptiedRows(content: FormContent, before: FormContent, schema: RowSchema): FormContent {
  const rows = new DocumentRows(before, schema);
  const idsIn = ({ data, files }: FormContent) => {
    const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
    return new Set(keys.flatMap((key) => rows.rowsAround(key).map(idOf)));
  };
  const [left, filled] = [content, before].map(idsIn);
  if (left.size === filled.size) return content;
  const isLeft = (id: string) => left.has(id) || !filled.has(id);
  const lists = new Map(rows.lists);
  const rowNames = { ...before.rowNames };
  for (const [part, { names }] of rows.lists) {
    const own = names.filter((name) => isLeft(idOf({ part, name })));
    if (own.length === names.length) continue;
    lists.set(part, new NameList(own, true));
    rowNames[part] = own;
  }
  const order = new RowOrder(schema, lists);
  return { ...content, ...withKeys(content, (key) => rows.keyIn(order, key)), rowNames };
}
