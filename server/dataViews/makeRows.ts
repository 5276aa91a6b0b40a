import { createHash } from "node:crypto";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { nestFlatData, splitFlatData } from "../../src/base/values/expandFlatData.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import { signedAddress } from "../files/signedAddresses.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import type { StoredDataView } from "../records/DataView.ts";
import type { Form } from "../records/Form.ts";
import type { RowFilter, RowOrder } from "../records/FormQuery.ts";
import type { Item } from "../records/Item.ts";
import { Caller, type SentCaller } from "../session/Caller.ts";
import { numberMarksOf } from "../session/numberMarks.ts";
import type { Database } from "../store/Database.ts";
import { FormMemory } from "../store/FormMemory.ts";
import { readStore, type Store } from "../store/openStore.ts";
import { filteredRowsOf } from "../store/readFiltered.ts";
import type { Sql } from "../store/sql.ts";
import { sortRows, testFor } from "./arrangeRows.ts";
import { type Field, Projection } from "./Projection.ts";

/** What a thread needs to make the rows of a data view: plain data, which reaches it as a copy. */
export interface RowsOrder {
  view: StoredDataView;
  fields: Field[];
  caller: SentCaller;
  /** The documents that the rows are made of. */
  where: readonly Pick<Sql, "text" | "values">[];
  isNested: boolean;
  filters: RowFilter[];
  sorting: RowOrder[];
  start: number;
  /** All rows from there when not given. */
  pageSize?: number;
}

/** What the rows of the latest queries are sorted by, without those that are filtered out. */
let memory: FormMemory<Item[]> | undefined;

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
  const store = readStore(database);
  const { forms } = store;
  const rowsOf = rowMaker(order, store);
  const where = order.where.map((condition) => filteredRowsOf(database).settle(condition, store));
  if (!filters.length && !sorting.length) {
    const page = forms.each("company", tenantId, { where, descending: true, skip: start, limit: pageSize });
    return { rows: Array.from(page, rowsOf).flat(), total: forms.count("company", tenantId, { where }) };
  }
  const found = arranged(database, order, nameOf(order, store), forms.newestRows(tenantId, where), rowsOf);
  const rowsById = memoize((formId) => {
    const form = forms.get(formId);
    return form ? rowsOf(form) : [];
  }, Number.POSITIVE_INFINITY);
  const shown = found.slice(start, pageSize === undefined ? undefined : start + pageSize);
  return {
    rows: shown.flatMap<Item>(({ _id, _place }) => rowsById(String(_id))[Number(_place)] ?? []),
    total: found.length,
  };
}

/** Where to find the wanted rows, in their order: in a document, at a place among its rows. All are made for that, once. */
function arranged(
  database: Database,
  { view, fields, caller, filters, sorting }: RowsOrder,
  name: string,
  rows: number[],
  rowsOf: (form: Form) => Item[],
): Item[] {
  const isWanted = testFor(filters, fields, view.gridView?.columns, numberMarksOf(caller.user).decimal);
  const kept = new Set(["_id", ...sorting.map(({ field }) => field)]);
  memory ??= new FormMemory(database);
  const sortedBy = memory.recall(name, rows, (form) =>
    rowsOf(form).flatMap<Item>((row, _place) => {
      const entries = Object.entries(row).filter(([name]) => kept.has(removeKeyIndices(name)));
      return isWanted(row) ? { ...Object.fromEntries(entries), _place } : [];
    }),
  );
  return sortRows(
    rows.flatMap((seq) => sortedBy.get(seq) ?? []),
    sorting,
    fields,
  );
}

/** Stands for all that decides what a row is sorted by, and whether it is wanted. */
function nameOf({ view, caller, fields, filters, sorting }: RowsOrder, store: Store): string {
  const { tenant, roleIds, user } = caller;
  const { decimal } = numberMarksOf(user);
  const templates = new Projection(store, view).templateIds.map((id) => store.templates.get(id));
  const all = JSON.stringify([view, fields, filters, sorting, templates, tenant, roleIds, decimal]);
  return createHash("sha256").update(all).digest("base64");
}

/** A document has one row. Sorted or filtered by what its lists hold, each of their lines has one. */
function rowMaker({ view, caller, filters, sorting }: RowsOrder, store: Store): (form: Form) => Item[] {
  const access = new FormAccess(store, Caller.from(caller));
  const projection = new Projection(store, view);
  const inline = projection.inlineFields;
  const isByLine = [...filters, ...sorting].some(
    ({ field }) => field.includes(".") && !inline.includes(field),
  );
  return (form) => {
    const row = projection.rowOf(form, access.restrictionOf(form), (fileId) => signedAddress({ fileId }));
    return isByLine ? splitFlatData(row, inline) : [row];
  };
}
