/*
 * Compares the values that a user has sent with those in the resulting content and words a message
 * about the fields that read differently. The caller's thread narrows the keys down by text and by
 * the sender's restriction. Only if some are left does it hand them to another thread, which
 * evaluates the template's hiding rules and returns labels for the message.
 */
import { HidingRules } from "../../src/base/calculation/HidingRules.ts";
import { contentOf, type DocumentContent } from "../../src/base/entries/DocumentData.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { fieldLabel } from "../../src/base/templates/fieldName.ts";
import { fieldTexts } from "../../src/base/templates/fieldTexts.ts";
import { componentsByKey } from "../../src/base/templates/walkPages.ts";
import { counted } from "../../src/base/text/counted.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Attachment } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { askThread } from "./askThread.ts";
import type { FormAccess } from "./FormAccess.ts";

const MOST_NAMED = 10;

interface Input extends Pick<FormContent, "templateId"> {
  document: DocumentContent;
  keys: string[];
}

/**
 * A line on the results that their sender has seen otherwise, as formulas or attachments have changed since. What is hidden from
 * the sender isn't named.
 */
export function otherResults(
  access: FormAccess,
  sent: FormContent,
  content: FormContent,
  attachments: Attachment[],
): string[] {
  const { templateId, tags } = content;
  // Compares by identity: the same array means that there is nothing to look through.
  if (content.data === sent.data) return [];
  const textOf = fieldTexts(access.store.templates.get(templateId)?.pages);
  const [had, has] = [sent, content].map(({ data }) => {
    const values = firstByKey(data);
    // Texts are compared rather than raw values, so a difference that doesn't show in the text
    // isn't reported. The keys are an iterator, which can be run through only once.
    return { keys: values.keys(), textAt: (key: string) => String(textOf(key, values.get(key)) ?? "") };
  });
  const restriction = access.restrictionUnder(templateId, tags);
  // The union of both sides also finds results that exist on one side only, as a missing value
  // reads as "".
  const keys = [...new Set([...had.keys, ...has.keys])].filter(
    (key) => had.textAt(key) !== has.textAt(key) && !restriction.isOutOfSight(key),
  );
  if (!keys.length) return [];
  const document = contentOf({ ...content, attachments });
  const names = askThread(access, shownFields, { templateId, document, keys });
  // With 12 names, ten are listed and the other 2 are only counted.
  const rest = names.length > MOST_NAMED ? ` and ${counted(names.length - MOST_NAMED, "more field")}` : "";
  return names.length
    ? [`These results have changed since you saw them: ${names.slice(0, MOST_NAMED).join(", ")}${rest}.`]
    : [];
}

/** The names of the fields in which a form shows some values. For threads, as its rules can take long. */
export function shownFields({ store }: FormAccess, { templateId, document, keys }: Input): string[] {
  const template = store.templates.get(templateId);
  if (!template) throw new Refusal(404);
  const components = componentsByKey(template.pages);
  const isHidden = new HidingRules(template, true).hiddenIn({
    content: document,
    attachments: document.attachments,
  });
  // Hiding is asked with the full key, as it can differ between rows, while components are found
  // by the key without indices.
  const shown = keys.filter((key) => components.has(removeKeyIndices(key)) && !isHidden(key));
  // Rows of one column share a label, so the set names it once and the count is one of labels, not
  // of cells.
  return [...new Set(shown.map((key) => `"${fieldLabel(template, removeKeyIndices(key))}"`))];
}
