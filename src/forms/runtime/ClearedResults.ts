import { RowSet } from "../../base/calculation/RowSet";
import { isRepeated } from "../../base/calculation/rowsOfKeys";
import { findPageComponents, firstOf } from "../../base/templates/findPageComponents";
import { removeKeyIndices } from "../../base/text/strings";
import type { Component } from "../../ui/Component";
import type { OpenForm } from "./OpenForm";

/**
 * Calculated fields whose data are to be cleared when they are hidden. They have no result as long as they are: what
 * follows from them is the same while the form is open, and after it was left.
 */
export class ClearedResults {
  readonly #targets: ReadonlySet<string>;

  constructor(readonly form: OpenForm) {
    const { calculations, pages } = form.template;
    const targets = calculations.flatMap(({ type, display = "" }) =>
      type === "variable" ? [] : display.slice(1, -1),
    );
    const found = targets.length > 0 ? [...findPageComponents(pages, targets)] : [];
    this.#targets = new Set(
      found.flatMap(([key, component]) => (firstOf(component)?.clearHiddenData ? [key] : [])),
    );
  }

  /** Works them out again, after rules have hidden or shown something. Rows that aren't made yet follow later. */
  renew(rows = RowSet.all()): void {
    const { calculations, deferredRows } = this.form;
    for (const target of this.#targets)
      calculations.renew(target, isRepeated(target) ? deferredRows.madeOf(target, rows) : RowSet.all());
  }

  /** Whether a result may be stored: not for a hidden field, nor before anybody knows whether it is hidden. */
  stateOf(dataKey: string): "kept" | "cleared" | "unknown" {
    if (this.#targets.size === 0 || !this.#targets.has(removeKeyIndices(dataKey))) return "kept";
    const field = this.form.pages && this.form.fields.getField(dataKey);
    if (!field) return "unknown";
    return isOutOfSight(field) && !this.form.isRestricted(field) ? "cleared" : "kept";
  }
}

function isOutOfSight(component: Component): boolean {
  for (let at: Component | undefined = component; at; at = at.owner)
    if (at.hidden || at.get("skip")) return true;
  return false;
}
