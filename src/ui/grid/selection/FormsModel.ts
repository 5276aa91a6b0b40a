import type { Entity } from "../../../base/records/Entity";
import { RowSelection, type RowSelectionSettings } from "./RowSelection";

/**
 * Several documents, each selected by its check box in the tree column, or by the space key while that column
 * has the focus. Everything else that people do with a row leaves the selection as it is.
 */
export class FormsModel<R extends Entity = Entity> extends RowSelection<R> {
  constructor(settings: RowSelectionSettings<R> = {}) {
    super({ ...settings, mode: "multi", checkOnly: true });
  }

  override key(event: KeyboardEvent): boolean {
    return Boolean(this.grid?.focus.column?.settings.tree) && super.key(event);
  }
}
