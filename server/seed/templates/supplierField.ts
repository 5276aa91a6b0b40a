import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import { field } from "./components.ts";

/** The supplier that an inspection or an audit is about. */
export function supplierField(): PageComponent {
  return field("combo", "supplier", "Supplier", {
    forceSelection: true,
    saveCustomFields: true,
    allowBlank: false,
    indexed: true,
    export: true,
  });
}
