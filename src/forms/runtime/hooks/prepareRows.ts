import { removeKeyIndices } from "../../../base/text/strings";
import type { RepeatableControl } from "../controls";
import type { OpenForm } from "../OpenForm";

/** Tells a repeatable panel or page set how many rows it begins with. */
export function prepareRows(form: OpenForm, container: RepeatableControl): void {
  const { dataKey } = container;
  if (form.mode === "print") container.set({ drawsAll: true });
  if (!dataKey) return;
  const { document, repeaters } = form;
  const isTarget = repeaters.sourceOf(removeKeyIndices(dataKey)) !== undefined;
  const own = document.countData(dataKey);
  const filled = isTarget ? Math.max(own, document.countData(repeaters.toSource(dataKey))) : own;

  const rows = Number(container.get("rows") ?? Number.NaN);
  if (container.type === "dynamicpanel" && form.isReadOnly && !filled && !rows) {
    container.lock({ rows: 0 });
    return;
  }
  container.set({
    rowsAtStart: Math.max(Number.isNaN(rows) ? 1 : rows, filled),
    ...(isTarget && { toolbar: false }),
    isRowEmpty(row: number) {
      container.children[row]?.flush(); // what is typed and not written yet
      form.values.flush();
      return !document.anyData(`${container.dataKey}.${row}.`);
    },
  });
  if (container.type === "dynamicpages") form.captions.follow(container);
}
