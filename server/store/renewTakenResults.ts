/*
 * Goes through the descents and, for each that has a form, compares the form's first version with
 * its present content to find the calculated results that depend on fields changed since. Entries
 * of these results that still equal the given content are dropped and calculated again. Where an
 * existing entry comes out different, the form gets a new version, the renewed content and an
 * origin change; otherwise nothing is written.
 */
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { isIn } from "../../src/base/templates/fieldOf.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { changedFields } from "../contents/joinContents.ts";
import { openResultsOf, resultsOf, withResults } from "../contents/refreshDerived.ts";
import type { Database } from "./Database.ts";
import { type Given, givenContent } from "./Given.ts";
import { copyWith } from "./LongMembers.ts";
import { laterThan } from "./laterThan.ts";
import { newId } from "./newId.ts";
import type { Store } from "./openStore.ts";
import { sql } from "./sql.ts";

/**
 * Documents that follow others once took back the results that they had been given at first, whenever these were corrected. Where
 * one still has such a result, and something else that it follows from, it is worked out anew. What somebody has typed stays.
 */
export function renewTakenResults(store: Store, database: Database): void {
  for (const id of database.read<string>(sql`SELECT id FROM descents`)) {
    const descent = store.descents.get(id);
    if (descent?.formId) renewResults(store, descent.formId, givenContent(store, id));
  }
}

function renewResults(store: Store, formId: string, given: Given | undefined): void {
  const { forms, formVersions, templates } = store;
  const form = forms.get(formId);
  const template = templates.get(form?.content.templateId ?? "");
  const first = template?.calculations?.length && formVersions.first("form", formId);
  if (!form || !template || !first || !given) return;

  const { content, tenantId, attachments } = form;
  const open = openResultsOf(template);
  const changed = changedFields(first.content, content, template);
  const following = new Set(resultsOf(changed, template).filter((key) => !open.has(key)));
  const taken = firstByKey(given.data);
  // If a total was given as 10 and is still 10 though a field it follows from has changed, it
  // counts as taken. A total of 12 differs from the given one and stays. Indices are removed from
  // the key only to look up its field; the value is compared under the full key.
  const isTaken = (k: string, v: unknown) => isIn(following, removeKeyIndices(k)) && taken.get(k) === v;
  const data = content.data.filter(({ k, v }) => !isTaken(k, v));
  if (data.length === content.data.length) return;
  const news = { formulas: [], values: [] };
  const worked = withResults({ ...content, data, attachments }, template, following, news);
  const results = firstByKey(worked.data);
  // Only entries that the form already has are compared: one that is merely added doesn't lead to
  // a new version.
  if (content.data.every(({ k, v }) => results.get(k) === v)) return;

  const renewed = copyWith(content, worked);
  const { userId, timestamp } = formVersions.last("form", formId) ?? first;
  const version = { versionId: newId(), formId, tenantId, userId, timestamp: laterThan(timestamp) };
  formVersions.put({ ...version, content: renewed });
  forms.put({ ...form, content: renewed }, form);
  store.originChanges.put({ changeId: newId(), formId, userId, tenantId });
}
