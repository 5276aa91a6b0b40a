import { isEmpty } from "../../base/values/isEmpty";
import type { ItemChange } from "../../data/lists/History";

/** A value that went, came, did both, or stayed. */
export interface ChangePart {
  removed?: string;
  added?: string;
  moved?: string;
}

type Values = Readonly<Record<string, unknown>>;

/** What a change did to its item, in parts to be shown one after the other. */
export function describeChange(change: ItemChange): { label: string; parts: ChangePart[] } {
  const { action } = change;
  const [oldItem, newItem]: Values[] = [change.oldItem ?? {}, change.newItem ?? {}];
  if (action.includes("Added")) return { label: "Added", parts: [{ added: inFull(newItem) }] };
  if (action.includes("Removed")) return { label: "Removed", parts: [{ removed: inFull(oldItem) }] };
  if (action.includes("Updated")) {
    const parts = [
      ...differences(oldItem, newItem, ["t", "v"]),
      ...differences(change.oldItem?.cf ?? {}, change.newItem?.cf ?? {}),
      ...differences(change.oldItem?.tr ?? {}, change.newItem?.tr ?? {}),
    ];
    return { label: action.includes("Moved") ? "Updated & Moved" : "Updated", parts };
  }
  if (action.includes("Moved")) return { label: "Moved", parts: [{ moved: inFull(newItem) }] };
  return { label: "", parts: [] };
}

function inFull({ t, v, f }: Values): string {
  return [t, v, f].filter((value) => !isEmpty(value)).join(", ");
}

/** The members named as `context` are listed even when unchanged: the item is recognized by them. */
function differences(before: Values, after: Values, context: readonly string[] = []): ChangePart[] {
  const names = new Set([...context, ...Object.keys(before), ...Object.keys(after)]);
  return [...names].flatMap((name): ChangePart[] => {
    const values = [before[name], after[name]];
    if (values.some((value) => typeof value === "object" && value !== null)) return [];
    const [removed, added] = values.map((value) => (isEmpty(value) ? undefined : String(value)));
    if (removed !== added) return [{ removed, added }];
    return added && context.includes(name) ? [{ moved: added }] : [];
  });
}
