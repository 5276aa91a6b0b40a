import { canHide } from "../../src/base/calculation/rules.ts";
import { totalsOf } from "../../src/base/calculation/Total.ts";
import { rowsAround } from "../../src/base/entries/dataKeys.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";
import { placesOf } from "../../src/base/templates/placesOf.ts";
import { componentsByKey } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { expandFlatData } from "../../src/base/values/expandFlatData.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import type { ExcelTemplate } from "../records/Export.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { fieldsOf, headOf, isFileField } from "./fieldsOf.ts";
import type { Sheet } from "./workbook.ts";

/** Head the columns that tell which document a line came from: its id and its title. */
export const FORM_HEADS = ["Document Id", "Document"];
/** A key up to its last row number: "findings.2." of "findings.2.pieces". */
const ROW_PATH = /^.*\.\d+\./;

interface Line {
  form: ExportedForm;
  /** Empty for the document itself. */
  rowPath: string;
  /** With those of the rows that it lies in: they say what was measured. */
  values: Map<string, unknown>;
}

/**
 * For each template a sheet with a line for each document; unless flat, one more for each of its repeated parts. They
 * hold the fields that its designer has ticked for that, or else all that the pages show.
 */
export function formSheets(forms: readonly ExportedForm[], { flat }: { flat?: boolean }): Sheet[] {
  return [...groupBy(forms, ({ template }) => template)].flatMap(([template, own]) => {
    const shown = fieldsOf(template.pages ?? []);
    const ticked = new Map([...shown].filter(([, field]) => field.export));
    const fields = ticked.size > 0 ? ticked : shown;
    const all = own.flatMap((form) => linesOf(form, fields, ticked));
    const parts = groupBy(all, ({ rowPath }) => removeKeyIndices(rowPath));
    const wanted = [...parts].filter(([part]) => !flat || !part);
    return wanted.map(([, lines]) => sheetOf(template.name, lines, fields));
  });
}

/** The columns that a company has chosen, with a line for each row of the repeated parts among them. */
export function templateSheet(forms: readonly ExportedForm[], { fileName, columns }: ExcelTemplate): Sheet[] {
  if (!columns) return formSheets(forms, { flat: true });
  const wanted = columns.map(({ key, text }) => ({ text, key: key.replace(/\._$/, "") })); // choices stand together
  const keys = wanted.map(({ key }) => key);
  const all = fieldsOf(forms[0].template.pages ?? []);
  const chosen = new Map([...all].filter(([key]) => keys.includes(key)));
  const rows = forms.flatMap((form) => {
    const values = valuesOf(form, chosen, chosen);
    return expandFlatData(Object.fromEntries(values)).map((row) => keys.map((key) => row[key]));
  });
  const placesAt = placesIn(forms[0]);
  const typed = wanted.map(({ key, text }) => ({ text, type: all.get(key)?.type, places: placesAt(key) }));
  return [{ name: fileName.replace(/\.\w+$/, ""), columns: typed, rows }];
}

type Fields = ReadonlyMap<string, KeyMapRow>;

/** What the document's pages show in the fields. Those that were chosen for files needn't be seen on the screen. */
function valuesOf(form: ExportedForm, fields: Fields, chosen: Fields): [string, unknown][] {
  const pages = chosen.size > 0 ? withChosen(form, chosen) : form.pages();
  return [...form.valuesIn(form.read("screen"), pages)].filter(([key]) => {
    const field = fields.get(removeKeyIndices(key));
    return field && !isFileField(field);
  });
}

/**
 * The pages with all chosen fields, also those that are always hidden: templates keep there what only files need. What a
 * rule shows and hides is judged by the rule.
 */
function withChosen(form: ExportedForm, chosen: Fields): PageComponent[] {
  const ruled = new Set(form.template.conditionalStyles?.filter(canHide).flatMap(({ fields }) => fields));
  const open = (component: PageComponent, path: string): [PageComponent, isChosen: boolean] => {
    const { key, itemId = "", shallow, items } = component;
    const below = key && !shallow ? `${path}${key}.` : path;
    const children = childrenOf(component).map((child) => open(child, below));
    const isChosen = chosen.has(path + key) || children.some(([, isChildChosen]) => isChildChosen);
    const isOpened = isChosen && !ruled.has(key ? path + key : itemId);
    return [
      {
        ...component,
        ...(children.length > 0 && { [items ? "items" : "columns"]: children.map(([child]) => child) }),
        ...(isOpened && { hidden: false, skip: false }),
      },
      isChosen,
    ];
  };
  return form.pages().map((page) => open(page, "")[0]);
}

function linesOf(form: ExportedForm, fields: Fields, chosen: Fields): Line[] {
  const rows = new Map([["", new Map<string, unknown>()]]);
  for (const [key, value] of valuesOf(form, fields, chosen)) {
    const [rowPath] = ROW_PATH.exec(key) ?? [""];
    rows.set(rowPath, (rows.get(rowPath) ?? new Map()).set(removeKeyIndices(key), value));
  }
  const wholeRow = (rowPath: string) =>
    new Map((rowPath ? rowsAround(rowPath) : [""]).flatMap((path) => [...(rows.get(path) ?? [])]));
  return Array.from(rows.keys(), (rowPath) => ({ form, rowPath, values: wholeRow(rowPath) })).sort((a, b) =>
    inNumberOrder(a.rowPath, b.rowPath),
  );
}

const inNumberOrder = new Intl.Collator("en", { numeric: true }).compare;

function sheetOf(templateName: string, lines: readonly Line[], all: ReadonlyMap<string, KeyMapRow>): Sheet {
  const fields = [...all].filter(([key]) => lines.some(({ values }) => values.has(key)));
  const part = removeKeyIndices(lines[0].rowPath);
  const isPart = part !== "";
  const placesAt = placesIn(lines[0].form);
  const own = fields.find(([key]) => key.startsWith(part));
  const heads = [...FORM_HEADS, ...(isPart ? ["Row"] : [])];
  return {
    name: isPart && own ? headOf(own[1], true) : templateName,
    columns: [
      ...heads.map((text) => ({ text })),
      ...fields.map(([key, field]) => ({ text: headOf(field), type: field.type, places: placesAt(key) })),
    ],
    rows: lines.map(({ form, rowPath, values }) => [
      form.form.formId,
      form.title,
      ...(isPart ? [rowNumberOf(rowPath)] : []),
      ...fields.map(([key]) => values.get(key)),
    ]),
  };
}

/** Tells how many decimals a field shows. A table's total has those of its column. */
function placesIn({ template }: ExportedForm): (key: string) => number {
  const fields = componentsByKey(template.pages);
  const columns = new Map(totalsOf(template.keyMap).map(({ key, column }) => [key, column]));
  return (key) => placesOf(fields.get(columns.get(key) ?? key) ?? { xtype: "" });
}

/** Counted from 1: "2.1" is the first row inside the second. */
function rowNumberOf(rowPath: string): string {
  return Array.from(rowPath.matchAll(/\.(\d+)(?=\.)/g), ([, index]) => Number(index) + 1).join(".");
}
