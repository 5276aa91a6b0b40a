import type { Entity } from "../../../../base/records/Entity";
import type { ComponentTypes, Settings, SettingsOf } from "../../../Component";
import { type DescribedEditor, type EditorSettings, storedEditor } from "../../editing/EditorSettings";
import "../../../fields/TextArea";
import type { ColumnSettings } from "../ColumnSettings";

/** Settings of a column whose kind chooses the editor: given settings, even none, make its cells editable. */
export type KindSettings<R extends Entity, Editor extends keyof ComponentTypes = "textfield"> = Omit<
  ColumnSettings<R>,
  "editor"
> & {
  editor?: SettingsOf<Editor> | DescribedEditor;
};

/** The editor of a kind of column; none unless the column has settings for one. */
export function editorOf(
  xtype: keyof ComponentTypes,
  editor: Readonly<Settings> | undefined,
): EditorSettings | undefined {
  return editor && storedEditor({ xtype, ...editor });
}

/** Texts, of several lines where the column wraps. */
export function textColumn<R extends Entity>({
  editor,
  ...settings
}: KindSettings<R, "textarea">): ColumnSettings<R> {
  // The first key would replace what is selected: right for a word, not for a paragraph.
  const area = editor && { selectOnFocus: false, ...editor };
  const field = settings.cellWrap ? editorOf("textarea", area) : editorOf("textfield", editor);
  return {
    filter: "string",
    ...settings,
    editor: field,
  };
}
