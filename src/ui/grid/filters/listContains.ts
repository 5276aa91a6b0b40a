import type { FilterKind, FilterOption } from "./FilterKind";

interface ListContainsSettings {
  /** The member by which an object in the list is known. */
  idField?: string;
  options: readonly FilterOption[];
}

/** For cells that hold a list: it must have one of the chosen elements. */
export function listContains({ idField = "id", options }: ListContainsSettings): FilterKind {
  const idOf = (element: unknown) =>
    typeof element === "object" && element !== null ? Reflect.get(element, idField) : element;
  return {
    in: {
      label: "In",
      xtype: "tagfield",
      settings: () => ({ items: options, valueField: "v", forceSelection: true }),
      accepts: (value, wanted) =>
        Array.isArray(value) &&
        Array.isArray(wanted) &&
        value.some((element) => element !== null && wanted.includes(idOf(element))),
    },
  };
}
