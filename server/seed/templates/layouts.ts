/** Page settings that the example templates share. Columns become fewer on narrow screens. */
export const layouts = {
  page: { type: "vbox", align: "stretch", padding: "8 0" },
  fields: { type: "grid", columns: 2, gap: "12 24", minColWidth: 280, padding: "12 16 16" },
  wide: { type: "vbox", align: "stretch", padding: "12 16 16" },
};

export const box = { width: "100%", maxWidth: 1020, margin: "0 0 16" };
