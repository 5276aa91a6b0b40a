/*
 * Builds the two menus that a row of the templates grid offers: one to manage the template, one to
 * start a document from it. Labels and disabled flags are worked out when the function is called,
 * so a menu must be built anew to show a later state. Apart from the ID, which is shown in an
 * alert, the entries hand their work to the controller.
 */
import { nameDataSets } from "../../base/templates/nameDataSets";
import type { Template } from "../../data/templates/Template";
import { phoneShell } from "../../platform/phoneShell";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import type { TemplatesController } from "./TemplatesController";
import { templateEndpoints } from "./templateEndpoints";

/** What can be done with one template. */
export function templateMenu(tab: TemplatesController, template: Template): MenuEntry[] {
  const { phantom, lockedBy, published } = template;
  // A foreign template that is dirty and no phantom keeps its entry enabled, as "Discard Changes";
  // once clean, it shows a disabled "Delete".
  const discards = template.dirty && !phantom;
  /** Only its owner changes a template. */
  const isForeign = Boolean(template.syncFrom);
  return [
    {
      text: "Edit",
      glyph: "pencil",
      hidden: Boolean(phoneShell()),
      disabled: isForeign,
      run: () => tab.edit(template),
    },
    { text: "Copy", glyph: "clone", run: () => tab.copy(template) },
    {
      text: discards ? "Discard Changes" : "Delete",
      glyph: discards ? "arrow-rotate-left" : "trash",
      disabled: isForeign && !discards,
      // The label isn't passed on: "Delete" and "Discard Changes" make this same call.
      run: () => tab.remove(template),
    },
    "-",
    {
      text: lockedBy ? "Unlock" : "Lock",
      glyph: lockedBy ? "lock" : "unlock",
      className: lockedBy && "invalid-text",
      disabled: phantom || isForeign,
      run: () => tab.toggleLock(template),
    },
    {
      text: published ? "Unpublish For New" : "Publish For New",
      glyph: published ? "eye" : "eye-slash",
      disabled: phantom || isForeign,
      run: () => tab.publish(template),
    },
    {
      text: "Show Template ID",
      glyph: "hashtag",
      disabled: !template.templateId,
      run: () => alert(template.templateId),
    },
    {
      text: "Raw Settings",
      glyph: "skull-crossbones",
      revealedBy: "A",
      disabled: isForeign,
      run: () => tab.open("vexo-rawsettings", { entity: template, endpoints: templateEndpoints }),
    },
    "-",
    {
      text: "Share To Partner",
      glyph: "share",
      disabled: !template.syncSettings.length,
      run: () => tab.open("vexo-template-sharing", { template }),
    },
  ];
}

/** What a new document can start with. Designers may leave the default data out. */
export function newDocumentMenu(tab: TemplatesController, template: Template): MenuEntry[] {
  // The blank entry passes no set. With one named set, edit mode gives two entries and otherwise
  // there is one; the grid opens a menu only for more than one.
  const blank = tab.isEditMode ? [{ text: "(Blank)", run: () => tab.newDocument(template) }] : [];
  return [
    ...blank,
    ...nameDataSets(template.defaultData).map((set) => ({
      text: set.name,
      run: () => tab.newDocument(template, set),
    })),
  ];
}
