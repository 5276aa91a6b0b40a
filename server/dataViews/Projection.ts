import { HidingRules, type StoredDocument } from "../../src/base/calculation/HidingRules.ts";
import { withPresentAnswers } from "../../src/base/calculation/sameAnswer.ts";
import { shownValues } from "../../src/base/calculation/shownValues.ts";
import { isCleared } from "../../src/base/entries/DataEntry.ts";
import { firstContents } from "../../src/base/entries/firstContents.ts";
import { compareValues } from "../../src/base/records/compareValues.ts";
import { NAME } from "../../src/base/templates/namesOrValues.ts";
import { storedTexts } from "../../src/base/templates/storedTexts.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { addToGroup } from "../../src/base/values/groupBy.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { FormSelection } from "../forms/FormSelection.ts";
import { selectForms } from "../forms/selectForms.ts";
import type { StoredDataView } from "../records/DataView.ts";
import type { Form } from "../records/Form.ts";
import type { RowsSource } from "../records/FormQuery.ts";
import type { Item } from "../records/Item.ts";
import type { Tag } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import type { RestrictedValues } from "../store/RestrictedValues.ts";
import { tagsOn } from "../store/tagsOn.ts";

export interface Field {
  name: string;
  type: string;
}

/** Of one repeated part. */
const MOST_ROWS = 100_000;

/** What a data view makes of documents: one flat row of each, with the values under the view's own names. */
export class Projection {
  /** For each template, the names of the fields that each of its data keys fills. */
  readonly #names = new Map<string, Map<string, string[]>>();
  readonly #readersOf = memoize((templateId) => {
    const template = this.store.templates.get(templateId);
    if (!template) return null;
    const [shown, rename] = [shownValues(template), withPresentAnswers(template)];
    const read = (form: StoredDocument) => rename(shown(form));
    return { rules: new HidingRules(template), textOf: storedTexts(template), read };
  }, 100);

  constructor(
    readonly store: Pick<Store, "templates" | "tags">,
    readonly view: StoredDataView,
  ) {
    for (const { templateId, keys } of view.projection?.templateProjections ?? []) {
      const names = this.#names.get(templateId) ?? new Map<string, string[]>();
      for (const [name, key] of Object.entries(keys)) addToGroup(names, key, fieldName(name));
      this.#names.set(templateId, names);
    }
  }

  get templateIds(): string[] {
    return [...this.#names.keys()];
  }

  /** A field has the type of its data key in the first template that knows the key. */
  get fields(): Field[] {
    const types = new Map<string, string | undefined>();
    for (const [templateId, names] of this.#names) {
      const keyMap = this.store.templates.get(templateId)?.keyMap ?? [];
      for (const [key, filled] of names) {
        const type = keyMap.find((row) => row.key === key)?.type;
        for (const name of filled) types.set(name, types.get(name) ?? type);
      }
    }
    return [...types].map(([name, type = "string"]) => ({ name, type }));
  }

  /** The fields of lists whose values share one cell. */
  get inlineFields(): string[] {
    return (this.view.gridView?.columns ?? []).flatMap(
      ({ inline, dataIndex }) => (inline && dataIndex) || [],
    );
  }

  /** The documents that rows are made of: these, or those of a search, as far as the caller may see them. */
  select(access: FormAccess, { formIds = [], formQuery = {} }: RowsSource = {}): FormSelection {
    const { forms } = access.store;
    const { tenantId, where } = formIds.length
      ? access.select(forms.is(formIds))
      : selectForms(access, formQuery);
    return new FormSelection(forms, tenantId, [...where, forms.has("template", this.templateIds)]);
  }

  /** All rows, made while everybody else waits. */
  rows(access: FormAccess, source?: RowsSource): Item[] {
    return Array.from(this.select(access, source), (form) => this.rowOf(form, access.restrictionOf(form)));
  }

  /** Pictures need `addressOf`. */
  rowOf(form: Form, restriction: RestrictedValues, addressOf?: (fileId: string) => string): Item {
    const { formId } = form;
    const content = firstContents(form.content);
    const { templateId, files } = content;
    const badges = tagsOn(this.store, form, this.view.tenantId).map(badgeOf);
    const row: Item = { _id: formId, _formIds: [formId], _formTags: badges };
    const reader = this.#readersOf(templateId);
    const isHidden = reader?.rules.hiddenIn(form);
    const undotted = new Map<string, { key: string; value: unknown }[]>();
    const fill = (key: string, read: () => unknown) => {
      const names = this.#names.get(templateId)?.get(removeKeyIndices(key));
      if (!names || restriction.isOutOfSight(key) || isHidden?.(key)) return;
      for (const name of names) {
        const entry = { key, value: read() };
        if (name.includes(".")) row[withIndicesOf(key, name)] = entry.value;
        else addToGroup(undotted, name, entry);
      }
    };
    const present = reader?.read({ ...form, content }) ?? content.data;
    const stored = new Set(present.map(({ k }) => k));
    for (const entry of present) {
      const { k, v } = entry;
      if (isCleared(entry)) continue;
      const read = () => (reader ? reader.textOf(removeKeyIndices(k), v) : v);
      fill(k, read);
      // Where no name is stored beside a value, it stands for itself.
      if (!stored.has(k + NAME)) fill(k + NAME, read);
    }
    for (const { key, fileId, property = "src" } of files)
      if (addressOf && fileId && property === "src") fill(key, () => addressOf(fileId));
    for (const [name, entries] of undotted) row[name] = gathered(entries);
    return row;
  }
}

function badgeOf({ tagId, name, bgColor }: Tag): Item {
  return { tagId, name, color: bgColor };
}

/** A field without a list of its own that is filled from a repeated part holds all its values, in the rows' order. */
function gathered(entries: { key: string; value: unknown }[]): unknown {
  if (entries.length === 1) return entries[0].value;
  return entries.sort((a, b) => compareValues(a.key, b.key)).map(({ value }) => value);
}

/** Definitions may write "Items.Qty"; rows and columns say "items.qty". */
export function fieldName(name: string): string {
  return name.replace(/(?:^|\.)./gu, (start) => start.toLowerCase());
}

/**
 * A value of a repeated part keeps the numbers of its rows: "lines.2.pieces" and "items.qty" give "items.2.qty".
 * Where the key lies deeper than the name, its innermost numbers become one, so that no value replaces another.
 */
function withIndicesOf(key: string, name: string): string {
  const depth = name.split(".").length - 1;
  const indices = key
    .split(".")
    .filter((part) => /^\d+$/.test(part))
    .map(Number);
  if (indices.length > depth)
    indices.push(indices.splice(depth - 1).reduce((outer, inner) => (outer + 1) * MOST_ROWS + inner));
  return name.replace(/\./g, () => `.${indices.shift() ?? 0}.`);
}
