/*
 * Small builders for the pages of the example templates, so that these share one look. Each
 * returns a plain object and spreads the caller's settings last, so that any default can be
 * replaced. The layout objects are shared by reference; to vary one, spread it into a new object
 * instead of changing it.
 */
import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";

/** Page settings that the example templates share. Columns become fewer on narrow screens. */
export const layouts = {
  page: { type: "vbox", align: "stretch", padding: "8 0" },
  fields: { type: "grid", columns: 2, gap: "12 24", minColWidth: 280, padding: "12 16 16" },
  wide: { type: "vbox", align: "stretch", padding: "12 16 16" },
};

export const box = { width: "100%", maxWidth: 1020, margin: "0 0 16" };

export function page(caption: string, items: PageComponent[], settings = {}): PageComponent {
  return { xtype: "page", caption, layout: layouts.page, items, ...settings };
}

export function panel(title: string, items: PageComponent[], settings = {}): PageComponent {
  return { xtype: "panel", title, layout: layouts.fields, ...box, items, ...settings };
}

/**
 * Relies on that order: the xtype passed here replaces "panel".
 */
export function fieldset(title: string, items: PageComponent[]): PageComponent {
  return panel(title, items, { xtype: "fieldset" });
}

export function field(xtype: string, key: string, fieldLabel: string, settings = {}): PageComponent {
  return { xtype, key, fieldLabel, ...settings };
}
