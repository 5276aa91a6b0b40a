import type { DataEntry } from "../entries/DataEntry";
import type { PageComponent } from "./PageComponent";

/** What a document would hold, had somebody entered at a place what the template proposes there. */
export function proposedEntries(
  { xtype, proposedName }: PageComponent,
  place: string,
  proposal: unknown,
): DataEntry[] {
  const entries = /^vexo-(tree)?tagfield$/.test(xtype)
    ? [proposal].flat().map((v, row) => ({ k: `${place}.${row}._`, v }))
    : [{ k: place, v: proposal }];
  return proposedName ? [...entries, { k: `${entries[0].k}-display`, v: proposedName }] : entries;
}
