/*
 * Makes the settings of a column that shows a colour's text behind a swatch painted with it; a
 * caller's own `render` replaces both, since the given settings are spread after it.
 */
import type { Entity } from "../../../../base/records/Entity";
import "../../../fields/ColorField";
import type { ColumnSettings } from "../ColumnSettings";
import { editorOf, type KindSettings } from "./textColumn";

/** Colours as "#" and hexadecimal digits, each with a sample of itself. */
export function colorColumn<R extends Entity>({ editor, ...settings }: KindSettings<R>): ColumnSettings<R> {
  return {
    render: (value) =>
      value ? (
        <>
          <span className="grid-color" style={{ backgroundColor: String(value) }} /> {String(value)}
        </>
      ) : (
        ""
      ),
    ...settings,
    editor: editorOf("vexo-colorfield", editor),
  };
}
