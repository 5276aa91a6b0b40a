import type { Entity } from "./Entity";

/** The id that a record is stored under; one without gets a new one. */
export function ensureId(record: Entity, makeId: () => string): string {
  const { settings, name } = record.constructor as typeof Entity;
  if (record.getId() === undefined) record.set({ [settings.id]: makeId() }, "commit");
  const id = record.getId();
  if (id === undefined) throw new Error(`${name} declares no field "${settings.id}" to store it by.`);
  return id;
}
