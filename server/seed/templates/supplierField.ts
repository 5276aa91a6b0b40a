import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";

/** The supplier that an inspection or an audit is about. */
export function supplierField(): PageComponent {
  return {
    xtype: "combo",
    key: "supplier",
    keyName: "Supplier",
    fieldLabel: "Supplier",
    list: "Suppliers",
    forceSelection: true,
    saveCustomFields: true,
    allowBlank: false,
    indexed: true,
    export: true,
  };
}
