/*
 * Publishes the order book template with its two merge relations and stores three books written by
 * the admin. One relation makes a new book out of books, the other makes inspections out of their
 * rows. The lists and the inspection template must exist before, as the new template refers to
 * both.
 */
import { clock } from "../../src/base/dates/clock.ts";
import { Const } from "../../src/base/reference/Const.ts";
import type { MergeTemplate, Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { day } from "./day.ts";
import type { Companies } from "./seedCompanies.ts";
import type { Lists } from "./seedLists.ts";
import type { Users } from "./seedUsers.ts";
import { storeForm } from "./storeForm.ts";
import { relationTo, storeTemplate } from "./storeTemplate.ts";
import { orderBook } from "./templates/orderBook.ts";

const DAY = 86_400_000;
/**
 * The ranges of order numbers must not overlap; the first book covers 20100 to 20109.
 */
const books = [
  { season: "Spring", buyer: "Maren Holt", firstOrder: 20_100, orders: 10 },
  { season: "Spring", buyer: "José Ibáñez", firstOrder: 20_200, orders: 3 },
  { season: "Summer", buyer: "Maren Holt", firstOrder: 20_300, orders: 2 },
];

/** Documents that others are made of: several books become one, or each of their rows an inspection. */
export function seedOrderBooks(
  store: Store,
  { outfitter }: Companies,
  { admin }: Users,
  lists: Lists,
  inspection: Template,
): void {
  // Made ahead of the template, because one of its relations points back to the template itself.
  const templateId = newId();
  const template = storeTemplate(store, outfitter.tenantId, orderBook(lists), {
    templateId,
    mergeTemplates: relationsOf(templateId, inspection.templateId),
  });

  for (const [index, { season, buyer, firstOrder, orders }] of books.entries()) {
    const written = clock.now() - (30 - index) * DAY;
    // Rows grow evenly: the tenth of the first book is FO-20109 with 400 + 150 * 9 = 1750 pieces,
    // ready on day(42).
    const rows = Array.from({ length: orders }, (_, row) => ({
      order: `FO-${firstOrder + row}`,
      pieces: 400 + 150 * row,
      ready: day(15 + index + 3 * row),
    }));
    storeForm(store, { author: admin, template, time: written, values: { season, buyer, orders: rows } });
  }
}

/**
 * The first relation joins two action flags with a bitwise or and maps all keys. The second plucks
 * the rows of orders, so that a row's orders.pieces becomes the lot of its inspection.
 */
function relationsOf(bookId: string, inspectionId: string): MergeTemplate[] {
  // Columns of an order row on the left, fields of the inspection on the right.
  const keys = { order: "order", supplier: "supplier", pieces: "lot" };
  return [
    relationTo(
      bookId,
      "Order Book With These Orders",
      Const.MERGE_ACTION_CREATE_AS_PARENT | Const.MERGE_ACTION_COPY,
      { mapAllKeys: true, prefillFields: [{ targetKey: "season" }, { targetKey: "confirmed" }] },
    ),
    relationTo(inspectionId, "Inspection of an Order", Const.MERGE_ACTION_CREATE_AS_CHILD, {
      pluckKey: "orders",
      map: Object.entries(keys).map(([column, targetKey]) => ({ sourceKey: `orders.${column}`, targetKey })),
      prefillFields: ["supplier", "product", "colours._", "lastAudit", "start"].map((targetKey) => ({
        targetKey,
      })),
    }),
  ];
}
