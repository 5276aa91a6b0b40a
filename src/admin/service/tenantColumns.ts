/*
 * Describes how the fields of an account are shown, edited and checked in the grid of customer
 * service. The first list is there from the start, and the second is appended when the detailed
 * records have been loaded. Small factories at the end build the columns that share a width, a
 * parser or a rule. Their validators return undefined for an accepted value, and otherwise the
 * text of the objection.
 */
import { Data } from "../../base/reference/Data";
import { idToDate } from "../../base/values/ids";
import type { ServiceTenant } from "../../data/tenants/ServiceTenant";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { numberColumn } from "../../ui/grid/columns/kinds/numberColumn";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { pageSize } from "../../ui/pageSize";
import { categoryText } from "../wizard/choices";

type Column = ColumnSettings<ServiceTenant>;
type Name = Column["dataIndex"];

/**
 * The date of creation isn't a field of its own: it is derived from the account's id.
 */
const created = ({ clientId }: ServiceTenant) => idToDate(clientId);

/**
 * The list is built once, when the module loads. The size of the page is read at that moment, so a
 * later change of it doesn't lock or unlock the name column here.
 */
export const tenantColumns: Column[] = [
  rowNumberColumn(),
  textColumn({ text: "Tenant Id", dataIndex: "clientId", width: 220, hidden: true, readOnly: true }),
  textColumn({
    text: "Organization Name*",
    dataIndex: "name",
    width: 220,
    locked: !pageSize.isSmall,
    editor: {},
  }),
  textColumn({ text: "Short Name", dataIndex: "shortName", width: 115, editor: {} }),
  textColumn({ text: "Address", dataIndex: "address", flex: 1, minWidth: 180, editor: {} }),
  listColumn({
    text: "Country*",
    dataIndex: "country",
    width: 120,
    items: Data.countries,
    // The check below compares exactly, so " at " has to become "AT" before it can match an entry.
    parse: (text) => text.trim().toUpperCase(),
    validate: (country) => (Data.countries.some(({ t }) => t === country) ? undefined : "Not in the list"),
    editor: {},
  }),
  listColumn({
    text: "Category*",
    dataIndex: "category",
    width: 130,
    items: Data.clientCategories,
    valueField: "v",
    toText: categoryText,
    // A category is valid if it has a text to show, so the cell and the check agree on what is
    // known.
    validate: (category) => (categoryText(category) ? undefined : "Not in the list"),
    editor: {},
  }),
  switchColumn("Disabled", "disabled"),
  letterColumn("Stand-\nalone", "isStandaloneCustomer", "Y"),
  {
    text: "Billing",
    columns: [
      dateColumn({ text: "Start", dataIndex: "billingStart", width: 115, editor: {} }),
      sizeColumn("Period\nin Months", "billingPeriodMonths"),
      sizeColumn("Partner\nBlock Size", "partnerBillingBlockSize"),
      billedColumn("Read-Write\nUsers", "billedReadWriteUsers"),
      billedColumn("Read-Only\nUsers", "billedReadOnlyUsers"),
      switchColumn("Fixed\nPayment", "fixedPayment"),
      dateColumn({ text: "Next\nInvoice", dataIndex: "nextBillingDate", width: 110, readOnly: true }),
    ],
  },
  dateColumn({
    text: "Created",
    id: "created",
    width: 110,
    value: created,
    // Comparing the ids gives accounts with the same date a definite order, too.
    sortValue: (tenant) => tenant.clientId,
  }),
];

/** What only the detailed list holds. */
export const detailColumns: Column[] = [
  {
    text: "Count",
    columns: [
      numberColumn({
        text: "Read-Write\nUsers",
        dataIndex: "readWriteUserCount",
        width: 100,
        readOnly: true,
      }),
      numberColumn({ text: "Read-Only\nUsers", dataIndex: "readOnlyUserCount", width: 100, readOnly: true }),
    ],
  },
  letterColumn("Unbilled", "unbilled", "X"),
];

/** A stray text that is pasted must not close an account. */
function switchColumn(text: string, dataIndex: Name): Column {
  // " TRUE " counts as true. Anything else, such as "yes", "1" or an empty text, gives false.
  return checkColumn({ text, dataIndex, width: 84, parse: (pasted) => /^true$/i.test(pasted.trim()) });
}

/**
 * Shows a flag as a letter, or as an empty cell when it is false or missing. The record keeps the
 * flag itself, and the column can't be edited.
 */
function letterColumn(text: string, dataIndex: Name, letter: string): Column {
  const toText = (isSet: unknown) => (isSet ? letter : "");
  return { text, dataIndex, width: 92, align: "center", filter: "boolean", readOnly: true, toText };
}

/**
 * A size counts whole things from 1 on, or is left empty.
 */
function sizeColumn(text: string, dataIndex: Name): Column {
  return numberColumn({
    text,
    dataIndex,
    width: 96,
    // 1, 12 and null pass, while 0, -3 and 1.5 are refused. Null has to pass so that a size can be
    // cleared again.
    validate: (size: number | null) =>
      size === null || (Number.isInteger(size) && size >= 1) ? undefined : "A whole number, at least 1",
    editor: { allowDecimals: false, minValue: 1 },
  });
}

/**
 * Numbers of users that are billed. Unlike a size, such a number may be 0.
 */
function billedColumn(text: string, dataIndex: Name): Column {
  return numberColumn({
    text,
    dataIndex,
    width: 100,
    // 0 and null pass, -1 is refused. Null is asked for first because the comparison needs a
    // number.
    validate: (users: number | null) => (users !== null && users < 0 ? "At least 0" : undefined),
    editor: { minValue: 0, hideTrigger: false },
  });
}
