/*
 * Draws the side panel for a template's structure: its name, a toolbar, and the trees of the
 * toolbox and the components. It keeps no state of its own. Buttons and menu entries call the
 * editor controller or the designer, and the observers draw again when observable state that they
 * read changes. The menus are plain data built by functions below, with the bulk menu nested in
 * the main one.
 */
import { observer } from "mobx-react-lite";
import { IconButton } from "../../ui/buttons/IconButton";
import { SplitButton } from "../../ui/buttons/SplitButton";
import { Field } from "../../ui/fields/Field";
import { Glyph } from "../../ui/Glyph";
import { Grid } from "../../ui/grid/view/Grid";
import { Toolbar } from "../../ui/layouts/Toolbar";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { componentCatalog } from "../catalog/componentCatalog";
import type { DesignerController } from "../DesignerController";
import { NodeSelector } from "../filter/NodeSelector";
import type { FormEditorController } from "./FormEditorController";

/**
 * Shared by the panel and its title, which both reach the designer through the editor.
 */
interface Props {
  editor: FormEditorController;
}

/** The designer's main menu, the toolbox, and the components of the page in view. */
export const FormEditor = observer(({ editor }: Props) => (
  <section className="designer-side formeditor" aria-label="Template Structure">
    <Title editor={editor} />
    <Toolbar label="Structure">
      <IconButton glyph="bars" label="Main Menu" menu={() => mainMenu(editor)} />
      <IconButton
        glyph="toolbox"
        label="Toggle toolbox."
        pressed={editor.toolboxVisible}
        onClick={() => editor.toggleToolbox()}
      />
      <IconButton
        glyph="table-columns"
        label="Toggle advanced data columns."
        pressed={editor.advancedDataColumnsVisible}
        onClick={() => editor.toggleAdvancedDataColumns()}
      />
      <span className="space" />
      <IconButton
        glyph="copy"
        label="Copy selected components to clipboard."
        onClick={() => editor.copyNodes()}
      />
      <SplitButton
        look="quiet"
        aria-label="Paste components from clipboard."
        tip="Paste components from clipboard."
        onClick={() => editor.pasteNodes()}
        menuLabel="More ways to paste."
        menu={[{ text: "Paste with identical key", run: () => editor.pasteNodes({ keepIdentity: true }) }]}
      >
        <Glyph code="paste" />
      </SplitButton>
      <IconButton
        glyph="trash-can"
        label="Delete selected components."
        onClick={() => editor.removeNodes()}
      />
    </Toolbar>
    <div className="formeditor-trees">
      {editor.toolboxVisible && <Grid grid={editor.toolbox} label="Toolbox" className="toolbox" />}
      <Grid grid={editor.inspector} label="Components" className="inspector" />
    </div>
  </section>
));

/** The name of a template that was never uploaded is open for typing. */
const Title = observer(({ editor }: Props) => (
  <header className="designer-title">
    <h2>Template Structure</h2>
    <div className="template-name">
      {editor.designer.template.phantom ? (
        <Field {...nameField(editor.designer)} ariaLabel="Template Name" autoFocus selectOnFocus />
      ) : (
        editor.designer.template.name
      )}
    </div>
    {editor.rawSettingsEnabled && <span className="expert-mode">Expert mode</span>}
  </header>
));

/**
 * The toolbar passes a function that calls this, so the entries are built from the designer's
 * template and canvas at the time of the call, not when the panel is drawn.
 */
function mainMenu(editor: FormEditorController): MenuEntry[] {
  const { designer } = editor;
  const { template, canvas } = designer;
  return [
    { text: "New Page", glyph: "plus", run: () => designer.addNewPage() },
    { text: "Remove Current Page", glyph: "trash-can", run: () => designer.removePage() },
    {
      text: "Move Page Up",
      glyph: "arrow-up",
      keepOpen: true,
      // The first argument is the direction: true moves the page up, false moves it down. Both
      // entries set `keepOpen`, which suits moving a page by several places in a row.
      run: () => canvas.design.movePage(true, template),
    },
    {
      text: "Move Page Down",
      glyph: "arrow-down",
      keepOpen: true,
      run: () => canvas.design.movePage(false, template),
    },
    "-",
    { text: "Bulk Field Operations On Current Page", glyph: "list-check", menu: bulkMenu(editor) },
    "-",
    { text: "Title and Thumbnail", glyph: "image", run: () => designer.openWindow("vexo-design-title") },
    { text: "Calculations", glyph: "calculator", run: () => designer.openWindow("vexo-design-calculations") },
    {
      text: "Conditional Styles",
      glyph: "palette",
      // The name must be a key of `designerScreens`, whose entry imports the module of that editor
      // when it is called. The other `openWindow` entries work the same way.
      run: () => designer.openWindow("vexo-design-conditionalstyles"),
    },
    { text: "Default Data", glyph: "file-lines", run: () => designer.openWindow("vexo-design-defaultdata") },
    { text: "Translations", glyph: "language", run: () => designer.openWindow("vexo-design-translations") },
    { text: "Attachments", glyph: "paperclip", run: () => designer.openAttachments() },
    "-",
    { content: <Field {...nameField(designer)} label="Template Name" /> },
  ];
}

/**
 * Settings of the name field, shared by the title and the main menu so that both edit the same
 * name in the same way. The title uses them only while the template is a phantom; the menu offers
 * the field in either case. `as const` keeps the type of `type` at "textfield" instead of any
 * string.
 */
function nameField(designer: DesignerController) {
  return {
    type: "textfield",
    emptyText: "Enter Name...",
    allowBlank: false,
    value: designer.template.name,
    // What is typed goes to the designer's `rename` and isn't written into the template here.
    onChange: (typed: string) => designer.rename(typed),
  } as const;
}

/**
 * The entries that act on many components at once. The editor controller does the work; this only
 * pairs each text with a setting or a target type.
 */
function bulkMenu(editor: FormEditorController): MenuEntry[] {
  // The catalog yields pairs of an xtype and its entry. Types outside the conversion list are
  // dropped, and the rest keep the catalog's order. The entry's `text` is what the user reads,
  // while the xtype is what `switchComponents` receives.
  const conversions = [...componentCatalog]
    .filter(([xtype]) => NodeSelector.isInConversionList(xtype))
    .map(([xtype, { text }]) => ({ text, run: () => editor.switchComponents(xtype) }));
  // Required fields get `allowBlank` false and read-only ones get `readOnly` true. The opposite
  // entries write null, not the other boolean, so no explicit true or false stays behind in the
  // setting.
  return [
    { text: "All Required", run: () => editor.setConfigAllFields("allowBlank", false) },
    { text: "All Optional", run: () => editor.setConfigAllFields("allowBlank", null) },
    { text: "All Read-Only", run: () => editor.setConfigAllFields("readOnly", true) },
    { text: "All Editable", run: () => editor.setConfigAllFields("readOnly", null) },
    { text: "Convert Selection To", menu: conversions },
  ];
}
