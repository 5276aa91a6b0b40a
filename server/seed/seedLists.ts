/*
 * Stores the lists of the outfitter and returns them by name, so that templates can be built with
 * them. Entries are written as short rows without ids; withIds adds an id to each at every depth,
 * and list fills in the settings that all lists share. Codes and texts of the entries appear again
 * as plain values in the seeded forms, so both sides have to agree.
 */
import type { List, ListItem } from "../records/List.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";

/**
 * An entry as it is written here: the text is required, nested rows are optional, and the id is
 * left to withIds.
 */
type Row = Omit<ListItem, "id" | "items"> & { t: string; items?: Row[] };

/** The lists that the example templates offer. */
export function seedLists(store: Store, { outfitter: { tenantId } }: Companies) {
  // One fixed moment for all lists, which keeps it the same whenever the seed runs.
  const lastChange = "2025-01-15T09:00:00.000Z";
  // Whether a list has values or filters is read from its top rows only: Suppliers has values
  // because its rows have v, Factories has none. A list with these only on deeper levels would
  // have to say so in its settings, which are spread last and win.
  const list = (name: string, items: Row[], settings: Partial<List> = {}) =>
    store.lists.put({
      listId: newId(),
      tenantId,
      name,
      lastChange,
      divs: [],
      visibleToAll: true,
      valueField: items.some((item) => item.v),
      filterField: items.some((item) => item.f),
      customFields: [],
      items: withIds(items),
      ...settings,
    });

  // Defects are filtered by f, whose words must match the texts of Defect Areas. In Materials, the
  // names under cf must be those of the custom fields, and weight is limited to level 3, where
  // Merino jersey sits below Wool and Fabrics; the list allows no more than these three levels.
  // Colleagues has no rows of its own and is populated from the users, so it must state valueField
  // itself: with no rows to look at, the check in list would give false.
  return {
    suppliers: list(
      "Suppliers",
      [
        { t: "Lotus Garment Works", v: "LOT", cf: { city: "Da Nang", contact: "Lan Pham" } },
        { t: "Nordvik Ull", v: "NOR", cf: { city: "Bergen", contact: "Eirik Dahl" } },
        { t: "Mekong Zip & Trim", v: "MEK", cf: { city: "Can Tho", contact: "Huy Vo" } },
      ],
      {
        customFields: [
          { name: "city", displayName: "City", type: "string" },
          { name: "contact", displayName: "Contact", type: "string" },
        ],
      },
    ),
    factories: list("Factories", [
      {
        t: "Vietnam",
        items: [
          { t: "Lotus Garment Works", items: [{ t: "Hoa Khanh Plant" }, { t: "Hoi An Plant" }] },
          { t: "Mekong Zip & Trim", items: [{ t: "Tra Noc Plant" }] },
        ],
      },
      { t: "Norway", items: [{ t: "Nordvik Ull", items: [{ t: "Arna Mill" }, { t: "Voss Dye House" }] }] },
    ]),
    packingMethods: list("Packing Methods", [
      { t: "Folded, one piece in each bag,\n24 pieces in each carton" },
      { t: "On hangers, one bag over five pieces,\nin wardrobe cartons" },
      { t: "Rolled and tied with paper tape,\n40 pieces in each lined carton" },
    ]),
    products: list("Products", [
      { t: "Jackets", items: [{ t: "Down Jacket" }, { t: "Shell Jacket" }, { t: "Fleece Jacket" }] },
      { t: "Trousers", items: [{ t: "Hiking Trousers" }, { t: "Ski Trousers" }] },
      { t: "Backpacks", items: [{ t: "Day Pack" }, { t: "Trekking Pack" }] },
    ]),
    defects: list("Defects", [
      { t: "Open seam", v: "S1", f: "Sewing", tr: { vi: "Hở đường may", no: "Åpen søm" } },
      { t: "Skipped stitch", v: "S2", f: "Sewing", tr: { vi: "Bỏ mũi", no: "Hoppende sting" } },
      { t: "Stain", v: "F1", f: "Fabric", tr: { vi: "Vết bẩn", no: "Flekk" } },
      { t: "Colour shading", v: "F2", f: "Fabric", tr: { vi: "Loang màu", no: "Fargeforskjell" } },
      { t: "Broken zipper", v: "T1", f: "Trims", tr: { vi: "Hỏng khóa kéo", no: "Ødelagt glidelås" } },
      { t: "Missing label", v: "T2", f: "Trims", tr: { vi: "Thiếu nhãn", no: "Manglende merkelapp" } },
    ]),
    materials: list(
      "Materials",
      [
        {
          t: "Fabrics",
          v: "FAB",
          tr: { de: "Stoffe", vi: "Vải" },
          cf: { buyer: "Ingrid" },
          items: [
            {
              t: "Wool",
              v: "WO",
              tr: { de: "Wolle", vi: "Len" },
              items: [
                {
                  t: "Merino jersey",
                  v: "WO1",
                  tr: { de: "Merinojersey" },
                  cf: { weight: 187.5, approved: "2024-11-04" },
                },
                { t: "Loden", v: "WO2", cf: { weight: 420, approved: "2025-01-09" } },
              ],
            },
            {
              t: "Polyamide",
              v: "PA",
              cf: { buyer: "Jonas" },
              items: [{ t: "Ripstop", v: "PA1", cf: { weight: 68 } }],
            },
          ],
        },
        { t: "Trims", v: "TRI", tr: { de: "Zutaten", vi: "Phụ liệu" }, items: [{ t: "Zippers", v: "ZI" }] },
      ],
      {
        visibleToAll: false,
        maxLevels: 3,
        customFields: [
          { name: "buyer", displayName: "Buyer", type: "string", passToChildren: true },
          { name: "weight", displayName: "Weight (g/m²)", type: "number", limitToLevels: [3] },
          { name: "approved", displayName: "Approved", type: "date" },
        ],
      },
    ),
    defectAreas: list("Defect Areas", [{ t: "Sewing" }, { t: "Fabric" }, { t: "Trims" }]),
    severities: list("Severities", [{ t: "Critical" }, { t: "Major" }, { t: "Minor" }]),
    sizes: list("Sizes", [{ t: "XS" }, { t: "S" }, { t: "M" }, { t: "L" }, { t: "XL" }]),
    answers: list("Audit Answers", [
      { t: "Yes", v: "2" },
      { t: "Partly", v: "1" },
      { t: "No", v: "0" },
    ]),
    colleagues: list("Colleagues", [], { autoPopulate: "users", valueField: true }),
  };
}

/**
 * Follows from what seedLists returns, so a list added there is known at once to the code that
 * takes Lists.
 */
export type Lists = ReturnType<typeof seedLists>;

/**
 * Calls itself for the rows below each row and ends where there are none, since missing items
 * count as an empty list. Every stored item therefore has an items array, even at the deepest
 * level. The ten rows of Factories, from countries down to plants, get ten ids, and their order is
 * kept.
 */
function withIds(rows: Row[]): ListItem[] {
  return rows.map(({ items = [], ...row }) => ({ id: newId(), ...row, items: withIds(items) }));
}
