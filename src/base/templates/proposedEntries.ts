import type { DataEntry } from "../entries/DataEntry";
import { takesSeveral } from "./controlTypes";
import type { PageComponent } from "./PageComponent";

/** What a document would hold, had somebody entered at a place what the template proposes there. */
export function proposedEntries(component: PageComponent, place: string, proposal: unknown): DataEntry[] {
  const { proposedName } = component;
  const entries = takesSeveral(component)
    ? [proposal].flat().map((v, row) => ({ k: `${place}.${row}._`, v }))
    : [{ k: place, v: proposal }];
  return proposedName ? [...entries, { k: `${entries[0].k}-display`, v: proposedName }] : entries;
}
