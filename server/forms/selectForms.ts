import { removeKeyIndices, replaceAccented } from "../../src/base/text/strings.ts";
import { listOf } from "../http/listOf.ts";
import type { Form, FormContent } from "./Form.ts";

/** What documents are looked for. Every list takes one value or several. */
export interface FormQuery {
  search?: string | null;
  /** A data key, ":" and the value, or two bounds with "--" between them. */
  fieldValues?: string | string[];
  start?: string | null;
  /** The first moment that no longer counts. */
  end?: string | null;
  limit?: string | number | null;
  locked?: string | boolean;
  template?: string | string[];
  owner?: string | string[];
  sync?: string | string[];
  tag?: string | string[];
  ntag?: string | string[];
  formgroup?: string | string[];
  form?: string | string[];
}

/** The documents that fit a query, newest first. */
export function selectForms(forms: Form[], query: FormQuery): Form[] {
  const tests = testsOf(query);
  return forms
    .filter((form) => tests.every((test) => test(form)))
    .sort((one, other) => (one.content.sortDate < other.content.sortDate ? 1 : -1));
}

type Test = (form: Form) => boolean;

function testsOf(query: FormQuery): Test[] {
  const { start, end } = query;
  const search = String(query.search ?? "").trim();
  const tests: (Test | undefined)[] = [
    oneOf(query.form, (form) => [form.formId]),
    oneOf(query.template, (form) => [form.content.templateId]),
    oneOf(query.owner, (form) => [form.ownerId]),
    oneOf(query.sync, (form) => [form.link?.partnerId, ...form.shares.map((share) => share.tenantId)]),
    oneOf(query.tag, (form) => form.content.tags),
    not(oneOf(query.ntag, (form) => form.content.tags)),
    oneOf(query.formgroup, (form) => form.groupIds),
    String(query.locked) === "true" ? (form) => form.lockedBy !== undefined : undefined,
    start ? ({ content }) => Date.parse(content.sortDate) >= Date.parse(start) : undefined,
    end ? ({ content }) => Date.parse(content.sortDate) < Date.parse(end) : undefined,
    search ? holdsText(search) : undefined,
    ...listOf(query.fieldValues).map(hasFieldValue),
  ];
  return tests.filter((test) => test !== undefined);
}

function oneOf(
  wanted: string | string[] | undefined,
  valuesOf: (form: Form) => (string | undefined)[],
): Test | undefined {
  const values = new Set<string | undefined>(listOf(wanted));
  return values.size ? (form) => valuesOf(form).some((value) => values.has(value)) : undefined;
}

function not(test: Test | undefined): Test | undefined {
  return test && ((form) => !test(form));
}

/** Every word must stand in the title or in a value, or be the id; "*" stands for anything. */
function holdsText(search: string): Test {
  const words = search.split(/\s+/).map((word) => patternOf(word));
  return ({ formId, content }) => {
    const texts = [formId, content.title, ...content.data.map((entry) => String(entry.v))];
    return words.every((word) => texts.some((text) => word.test(plain(text))));
  };
}

function hasFieldValue(condition: string): Test {
  const [, key, wanted] = /^([^:]+):(.*)$/s.exec(condition) ?? [];
  if (key === undefined) return () => false;
  const [from, to] = wanted.split("--");
  const fits = to === undefined ? fitsText(wanted) : fitsRange(from, to);
  return ({ content }) => {
    const values = valuesOf(content, key);
    return wanted ? values.some(fits) : values.length === 0;
  };
}

function valuesOf({ data }: FormContent, key: string): string[] {
  return data.filter((entry) => removeKeyIndices(entry.k) === key).map((entry) => String(entry.v ?? ""));
}

function fitsText(wanted: string): (value: string) => boolean {
  const pattern = patternOf(wanted, "^", "$");
  return (value) => pattern.test(plain(value));
}

/** Dates and times as forms store them sort as texts. */
function fitsRange(from: string, to: string): (value: string) => boolean {
  return (value) => value >= from && (!to || value.slice(0, to.length) <= to);
}

function patternOf(text: string, before = "", after = ""): RegExp {
  const escaped = plain(text).replace(/[.+?^${}()|[\]\\]/g, "\\$&");
  return new RegExp(before + escaped.replace(/\*+/g, ".*") + after, "s");
}

function plain(text: string): string {
  return String(replaceAccented(text)).toLowerCase();
}
