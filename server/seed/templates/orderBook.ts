/*
 * Describes one form for a whole season, with a table of orders at its centre. A button above the
 * table hands its rows on as a batch, to be turned into inspections. Season and buyer make up the
 * title, and the supplier column is the one part that draws on a company's list.
 */
import type { Lists } from "../seedLists.ts";
import { box, field, fieldset, page } from "./components.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

/** The orders of a season. Each row can become an inspection. */
export function orderBook(lists: Lists): TemplateDraft {
  // "orders" appears three times and must stay the same: as the table's key, as the button's
  // batchPluckKey and in the binding "_orders-supplier", which is the item id of the supplier
  // column inside that table. The binding needs no "as const", since the declared return type
  // already keeps "user" from widening to string.
  return {
    name: "Order Book",
    group: "3|f0d1|Purchasing",
    index: 0,
    titleTpl: "Orders {season} {buyer}",
    lists: { "_orders-supplier": { listId: lists.suppliers.listId, type: "user" } },
    pages: [
      page("Orders", [
        fieldset("Season", [
          field("textfield", "season", "Season", { allowBlank: false, indexed: true }),
          field("textfield", "buyer", "Buyer", { autofill: "userrealname", indexed: true }),
          {
            xtype: "checkbox",
            key: "confirmed",
            keyName: "Confirmed",
            boxLabel: "Confirmed by all suppliers",
            indexed: true,
          },
        ]),
        {
          xtype: "mergeform",
          text: "Inspect Orders",
          batchPluckKey: "orders",
          maxWidth: 200,
          margin: "0 0 16",
        },
        {
          xtype: "table",
          key: "orders",
          title: "Orders",
          toolbar: true,
          clipboard: true,
          rows: 20,
          ...box,
          columns: [
            { xtype: "gridcol", key: "order", keyName: "Order", text: "Order No.", flex: 1, indexed: true },
            {
              xtype: "listcol",
              key: "supplier",
              text: "Supplier",
              flex: 2,
              indexed: true,
              editor: { forceSelection: true, saveCustomFields: true },
            },
            {
              xtype: "numbercol",
              key: "pieces",
              text: "Pieces",
              decimalPrecision: 0,
              width: 100,
              indexed: true,
            },
            {
              xtype: "datecol",
              key: "ready",
              keyName: "Ready",
              text: "Ready On",
              width: 130,
              indexed: true,
            },
          ],
        },
      ]),
    ],
  };
}
