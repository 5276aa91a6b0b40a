/** A component of a template's pages, as the template stores it. Pages are components themselves. */
export interface PageComponent {
  /** The type's name. */
  xtype: string;
  itemId?: string;
  /** The component's own part of the data key. Components without one store nothing. */
  key?: string;
  /** The part that people read in place of the key, in formulas and exports. */
  keyName?: string;
  label?: string;
  /** The server finds documents by the value. */
  indexed?: boolean;
  isProtectedData?: boolean;
  export?: boolean;
  /** The key is not added to the data keys of its children. */
  shallow?: boolean;
  items?: PageComponent[];
  /** A table's columns; groups of boxes hold a number here. */
  columns?: PageComponent[] | number;
  /** Settings of the editor of a table column. */
  editor?: Record<string, unknown>;
  [setting: string]: unknown;
}

/** What lies directly below a component: its items, a table's columns. Docked components are never visited. */
export function childrenOf(component: PageComponent): readonly PageComponent[] {
  if (component.items) return component.items;
  return Array.isArray(component.columns) ? component.columns : [];
}
