import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { nestFlatData } from "../../src/base/values/expandFlatData.ts";
import { signedAddress } from "../files/signedAddresses.ts";
import type { Form } from "../forms/Form.ts";
import { FormMemory } from "../forms/FormMemory.ts";
import { FormTable } from "../forms/FormTable.ts";
import { RestrictedValues } from "../forms/RestrictedValues.ts";
import { filteredRowsOf } from "../forms/readFiltered.ts";
import { Caller } from "../session/Caller.ts";
import type { Item } from "../store/Collection.ts";
import type { Database } from "../store/Database.ts";
import type { Tag } from "../store/records.ts";
import type { Sql } from "../store/sql.ts";
import type { Template } from "../templates/Template.ts";
import { type Filter, type Order, sortRows, testFor } from "./arrangeRows.ts";
import type { StoredDataView } from "./DataView.ts";
import { type Field, Projection } from "./Projection.ts";

/** What a thread needs to make the rows of a data view: plain data, which reaches it as a copy. */
export interface RowsOrder {
  view: StoredDataView;
  fields: Field[];
  caller: Pick<Caller, "session" | "user" | "tenant" | "roleIds">;
  /** Those that the view reads. */
  templates: Template[];
  tags: Tag[];
  /** The documents that the rows are made of. */
  where: readonly Pick<Sql, "text" | "values">[];
  isNested: boolean;
  filters: Filter[];
  sorting: Order[];
  start: number;
  /** All rows from there when not given. */
  pageSize?: number;
}

/** What the rows of the latest queries are sorted by; nothing for rows that are filtered out. */
let memory: FormMemory<Item | undefined> | undefined;

/** Runs in a reader's thread: the JSON that answers a query. */
export function answer(database: Database, order: RowsOrder): Uint8Array {
  const { view, fields, isNested } = order;
  const { rows, total } = pageOf(database, order);
  const data = isNested ? rows.map(nestFlatData) : rows;
  const shownTotal = view.omitTotal ? undefined : total;
  return new TextEncoder().encode(
    JSON.stringify({ id: view.dataViewId, projection: { fields, data }, total: shownTotal }),
  );
}

export function pageOf(database: Database, order: RowsOrder): { rows: Item[]; total: number } {
  const { caller, filters, sorting, start, pageSize } = order;
  const { tenantId } = caller.tenant;
  const forms = new FormTable(database);
  const rowOf = rowMaker(order);
  const where = order.where.map((condition) => filteredRowsOf(database).settle(condition));
  if (!filters.length && !sorting.length) {
    const page = forms.each("company", tenantId, { where, descending: true, skip: start, limit: pageSize });
    return { rows: Array.from(page, rowOf), total: forms.count("company", tenantId, { where }) };
  }
  const found = arranged(database, order, forms.newestRows(tenantId, where), rowOf);
  const shown = found
    .slice(start, pageSize === undefined ? undefined : start + pageSize)
    .map((formId) => forms.get(formId))
    .filter((form) => form !== undefined);
  return { rows: shown.map(rowOf), total: found.length };
}

/** The ids of the documents whose rows are wanted, in their order. All have to be made for that, once. */
function arranged(database: Database, order: RowsOrder, rows: number[], rowOf: (form: Form) => Item) {
  const { fields, filters, sorting } = order;
  const isWanted = testFor(filters, fields);
  const kept = new Set(["_id", ...sorting.map(({ field }) => field)]);
  memory ??= new FormMemory(database);
  const sortedBy = memory.recall(nameOf(order), rows, (form) => {
    const row = rowOf(form);
    const entries = Object.entries(row).filter(([name]) => kept.has(removeKeyIndices(name)));
    return isWanted(row) ? Object.fromEntries(entries) : undefined;
  });
  const wanted = rows.map((seq) => sortedBy.get(seq)).filter((row) => row !== undefined);
  return sortRows(wanted, sorting).map(({ _id }) => String(_id));
}

/** Tells all that decides what a row is sorted by, and whether it is wanted. */
function nameOf({ view, caller, fields, filters, sorting, templates }: RowsOrder): string {
  const { tenant, roleIds } = caller;
  return JSON.stringify([...[view.projection, fields, filters, sorting], ...[templates, tenant, roleIds]]);
}

function rowMaker({ view, caller, templates, tags }: RowsOrder): (form: Form) => Item {
  const { session, user, tenant, roleIds } = caller;
  const reader = new Caller(session, user, tenant, roleIds);
  const known = {
    templates: new Map(templates.map((template) => [template.templateId, template])),
    tags: new Map(tags.map((tag) => [tag.tagId, tag])),
  };
  const projection = new Projection(known, view);
  return (form) => {
    const { templateId, tags: tagIds } = form.content;
    const restriction = RestrictedValues.for(known.templates.get(templateId), reader, tagIds);
    return projection.rowOf(form, restriction, (fileId) => signedAddress({ fileId }));
  };
}
