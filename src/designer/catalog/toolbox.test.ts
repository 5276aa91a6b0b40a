import { expect, test } from "vitest";
import { controlType } from "../../base/templates/controlTypes";
import { TableColumn } from "../../forms/controls/tables/columns/TableColumn";
import "../../forms/controls/types";
import { typeOf } from "../../ui/components/types";
import { componentCatalog } from "./componentCatalog";
import { toolboxGroups } from "./toolbox";

/** A form draws what the first knows, the designer offers what the second does, and the third says what is stored. */
const isKnownIn: Readonly<Record<string, (xtype: string) => boolean>> = {
  "forms/controls/types.ts": (xtype) => typeOf(xtype) !== undefined,
  "designer/catalog/componentCatalog.ts": (xtype) => componentCatalog.has(xtype),
  "base/templates/controlTypes.ts": (xtype) => {
    const { isFormField = false, isColumn = false } = controlType(xtype);
    const Class = typeOf(xtype);
    return isFormField === Class?.isFormField && isColumn === Class.prototype instanceof TableColumn;
  },
};

test.each(Object.entries(isKnownIn))("%s knows all that the toolbox offers", (_, isKnown) => {
  const forgotten = Object.values(toolboxGroups)
    .flat()
    .filter((xtype) => !isKnown(xtype));
  expect(forgotten).toEqual([]);
});
