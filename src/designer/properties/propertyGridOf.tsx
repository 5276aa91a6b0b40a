/*
 * Builds the two-column grid in which properties are read and edited. The controller passed in
 * supplies the descriptors, which decide the tip, the drawing and the editor of each row. Rows for
 * pickers and for the file are drawn with a glyph and get no editor, as their values come from a
 * window or a file chooser; a chosen file goes straight to the controller.
 */
import type { ReactNode } from "react";
import { FileInput } from "../../ui/buttons/FileInput";
import { Glyph } from "../../ui/Glyph";
import { editorOf } from "../../ui/properties/editorOf";
import { type Property, PropertyGrid } from "../../ui/properties/PropertyGrid";
import { renderValue } from "../../ui/properties/renderValue";
import type { PropertiesController } from "./PropertiesController";
import { pickAtOnce } from "./pickAtOnce";

/** The properties that are chosen in a window of their own. */
export const pickers = new Map<string, "vexo-listselector" | "vexo-dataviewselector">([
  ["list", "vexo-listselector"],
  ["mpList", "vexo-listselector"],
  ["dataViewName", "vexo-dataviewselector"],
]);

/** The grid of the designer's properties: grouped, with tips, and with rows that open a picker or the file chooser. */
export function propertyGridOf(properties: PropertiesController): PropertyGrid {
  // Looked up at each call, because the controller replaces `descriptors` whenever it refreshes. A
  // property without a descriptor gets an empty one, and so the default drawing.
  const descriptorOf = ({ name }: Property) => properties.descriptors[name] ?? {};
  const isChosen = ({ name }: Property) => pickers.has(name) || name === "file";

  const drawName = (row: Property): ReactNode => (
    <span className="property-line">
      <span>{row.displayName}</span>
      {descriptorOf(row).tip && <Glyph code="circle-question" outlined data-tip={descriptorOf(row).tip} />}
    </span>
  );
  const drawValue = (row: Property): ReactNode => {
    const shown = (descriptorOf(row).renderer ?? renderValue)(row.value);
    if (!isChosen(row)) return shown;
    return (
      <span className="property-line">
        <span>{shown}</span>
        <Glyph code={row.name === "file" ? "folder-open" : "ellipsis"} />
        {row.name === "file" && (
          <FileInput label="File" accept="image/*" pick={([file]) => properties.selectImageFile(file)} />
        )}
      </span>
    );
  };

  // `pickAtOnce` gets a function instead of the grid, since `sheet` has no value yet while these
  // options are being built.
  const sheet: PropertyGrid = new PropertyGrid({
    hideHeaders: true,
    nameColumnConfig: { width: 170, flex: 0, cellTip: undefined, render: (_, row) => drawName(row) },
    valueColumnConfig: {
      cellWrap: true,
      cellClass: () => "property-value",
      render: (_, row) => drawValue(row),
      // Undefined leaves the cell without an editor, so a click on it can open the picker instead
      // of starting to type.
      editor: (row) => (isChosen(row) ? undefined : editorOf(descriptorOf(row), row.value)),
      prepareEditor: pickAtOnce(() => sheet.grid),
    },
  });
  // Properties with an empty group are gathered under "Others".
  sheet.grid.rows.grouping = { id: "group", value: ({ group }) => group || "Others" };
  return sheet;
}
