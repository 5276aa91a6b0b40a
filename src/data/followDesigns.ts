import type { AsyncWebStorage } from "../base/records/AsyncWebStorage";
import type { Collection } from "../base/records/Collection";
import type { Entity } from "../base/records/Entity";
import { loaded } from "../base/records/records";
import { isHeldForOwner } from "./heldFor";

/** A template or list. */
type Design = Entity & { dirty: boolean; phantom: boolean };

/**
 * All tabs offer what the device has for new documents: one that is begun with anything else can't be opened again. What is
 * being designed stays with its tab.
 */
export function followDesigns<R extends Design>(designs: Collection<R>, storage: AsyncWebStorage<R>): void {
  storage.followOtherTabs(
    (row) => {
      const isNew = designs.isLoaded && !row.phantom && !designs.find(String(row.id));
      if (isNew && isHeldForOwner(row))
        designs.insert(designs.records.length, [loaded(designs.Class, row)], "commit");
    },
    (id) => {
      const design = designs.find(id);
      if (design && !design.dirty && !design.phantom) designs.remove(design, "commit");
    },
  );
}
