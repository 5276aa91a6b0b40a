import { clock } from "../../src/base/dates/clock.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { expandTemplate } from "../contents/expandTemplate.ts";
import type { MergeTemplate, Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { noRelation } from "../templates/relationOf.ts";
import { templateContent } from "../templates/templateContent.ts";
import { dataEntries } from "./dataEntries.ts";
import type { Companies } from "./seedCompanies.ts";
import type { Lists } from "./seedLists.ts";
import type { Users } from "./seedUsers.ts";
import { finishTemplate } from "./templates/finishTemplate.ts";
import { orderBook } from "./templates/orderBook.ts";
import { writerFor } from "./writerFor.ts";

const DAY = 86_400_000;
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
  const templateId = newId();
  const { titleTpl = "" } = store.templates.put({
    ...templateContent({
      ...finishTemplate(orderBook(lists), () => undefined),
      published: true,
      hidden: false,
    }),
    templateId,
    tenantId: outfitter.tenantId,
    lastChange: inspection.lastChange,
    mergeTemplates: relationsOf(templateId, inspection.templateId),
  });

  for (const [index, { season, buyer, firstOrder, orders }] of books.entries()) {
    const written = clock.now() - (30 - index) * DAY;
    const rows = Array.from({ length: orders }, (_, row) => ({
      order: `FO-${firstOrder + row}`,
      pieces: 400 + 150 * row,
      ready: formatDate(new Date(written + (45 + 3 * row) * DAY), "Y-m-d"),
    }));
    const data = dataEntries({ season, buyer, orders: rows });
    const [title] = expandTemplate(titleTpl, data);
    const sortDate = new Date(written).toISOString();
    const content = {
      templateId,
      title,
      data,
      sortDate,
      lastChange: sortDate,
      files: [],
      tags: [],
      divs: [],
      parentIds: [],
    };
    writerFor(store, outfitter, admin, written).create(content);
  }
}

function relationsOf(bookId: string, inspectionId: string): MergeTemplate[] {
  const keys = { order: "order", supplier: "supplier", pieces: "lot", ready: "date" };
  return [
    {
      ...noRelation,
      targetId: crypto.randomUUID(),
      templateId: bookId,
      name: "Order Book With These Orders",
      action: Const.MERGE_ACTION_CREATE_AS_PARENT | Const.MERGE_ACTION_COPY,
      mapAllKeys: true,
      prefillFields: [{ targetKey: "season" }, { targetKey: "confirmed" }],
    },
    {
      ...noRelation,
      targetId: crypto.randomUUID(),
      templateId: inspectionId,
      name: "Inspection of an Order",
      action: Const.MERGE_ACTION_CREATE_AS_CHILD,
      pluckKey: "orders",
      map: Object.entries(keys).map(([column, targetKey]) => ({ sourceKey: `orders.${column}`, targetKey })),
      prefillFields: ["supplier", "product", "colours._", "lastAudit", "start"].map((targetKey) => ({
        targetKey,
      })),
    },
  ];
}
