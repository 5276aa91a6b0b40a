/*
 * Builds the menu of a single document from groups of entries, hiding what the document, its
 * template or the inherited settings don't allow. Visibility is worked out when the menu is built,
 * and the commands run later through the list's actions or the controller's. The watch and views
 * entries take several documents, because the bottom bar uses them too.
 */
import type { FormIO } from "../../data/remoteForms/FormIO";
import { findTemplate } from "../../data/templates/findTemplate";
import { dataViewMenu } from "../../forms/dataViews/dataViewMenu";
import { tagMenu } from "../../forms/tags/tagMenu";
import type { MenuEntry, MenuItem } from "../../ui/menus/MenuEntry";
import { hasChat, mayCreateFrom, populateTargetsOf, sharingOf } from "../lists/documentFacts";
import { createMenu } from "./createMenu";
import type { RemoteFormsController } from "./RemoteFormsController";

/** The menu of one document of the server: what it, its template and the company's features allow. */
export function contextMenu(form: FormIO, browser: RemoteFormsController): MenuEntry[] {
  return [
    ...editEntries(form, browser),
    ...recordEntries(form, browser),
    "-",
    {
      text: "Copy To Clipboard",
      glyph: "copy",
      hidden: !populateTargetsOf(form).length,
      // Copying is offered only if at least one template can take this document's values.
      run: () => browser.list.actions.populateFrom(form),
    },
    "-",
    ...sharingEntries(form, browser),
    "-",
    {
      text: "Chat",
      glyph: "comment",
      hidden: !hasChat(form) || !browser.inherited("chatAvailable"),
      run: () => browser.list.actions.showFormChat(form),
    },
    viewsEntry([form], browser),
    "-",
    {
      text: "Delete",
      glyph: "trash",
      hidden: Boolean(form.lockedBy) || !form.deletable,
      // A lock hides this even for a document that may be deleted.
      run: () => browser.actions.onRemoveForm(form),
    },
  ];
}

/**
 * One watched document among several is enough for "Unwatch", and the command gets them all. With
 * no documents the entry reads "Watch" and is greyed.
 */
export function watchEntry(forms: readonly FormIO[], browser: RemoteFormsController): MenuItem {
  const isWatched = forms.some(({ watching }) => watching);
  return {
    text: isWatched ? "Unwatch" : "Watch",
    glyph: isWatched ? "eye-slash" : "eye",
    hidden: !browser.inherited("enableWatchlist"),
    disabled: !forms.length,
    run: () => browser.list.actions.toggleWatchForm(...forms),
  };
}

/**
 * The menu of a single document passes no `formQuery`; the bottom bar passes the one that belongs
 * to its set.
 */
export function viewsEntry(
  forms: readonly FormIO[],
  browser: RemoteFormsController,
  formQuery?: object,
): MenuItem {
  const hidden = !browser.inherited("enableDataViews");
  return { text: "Views", glyph: "table-cells", hidden, menu: dataViewMenu(forms, browser, formQuery) };
}

function editEntries(form: FormIO, { model, list, actions }: RemoteFormsController): MenuEntry[] {
  // The copied document can be pasted into another one only, and only if this form's template is
  // among its targets. Pasting also needs the template itself to be found.
  const source = model.populateSourceForm;
  const takesSource =
    source && source.formId !== form.formId && populateTargetsOf(source).includes(form.templateId ?? "");
  // Undefined where no document may be made from this one. That hides the plain "New", or, where
  // there are tasks, just the form entry of its submenu, so a task can still be made.
  const newForm = mayCreateFrom(form) ? () => actions.openNewForm([form]) : undefined;
  return [
    {
      text: "Edit & Paste From Clipboard",
      glyph: "paste",
      hidden: !takesSource || !findTemplate(form.templateId),
      run: () => list.actions.populateTo(form, source?.formId ?? ""),
    },
    {
      text: "Edit",
      glyph: "pencil",
      hidden: !form.editable,
      // Editing goes through the same download as working offline, with `edit` set and this
      // document alone.
      run: () => actions.downloadForms([form], { edit: true }),
    },
    actions.hasTasks
      ? {
          text: "New",
          glyph: "plus",
          menu: createMenu({ newForm, newTask: () => actions.createNewTask([form]) }),
        }
      : { text: "New", glyph: "plus", hidden: !newForm, run: newForm },
  ];
}

function recordEntries(form: FormIO, browser: RemoteFormsController): MenuEntry[] {
  const { actions } = browser.list;
  // Waits until the history closes. Without a timestamp nothing was chosen, and no document is
  // opened.
  const showHistory = async () => {
    const timestamp = await actions.showFormHistory(form);
    if (timestamp) await browser.viewForm(form, timestamp);
  };
  // Texts are built for hidden entries too, so `sync` is read with `?.` for documents that have
  // none.
  return [
    { text: "Tags", glyph: "tags", menu: tagMenu(() => [form]) },
    {
      text: "Groups",
      glyph: "object-group",
      run: () => actions.showFormGroups(form),
    },
    { text: "Attachments", glyph: "paperclip", run: () => actions.showFormAttachments(form) },
    {
      text: `Send to ${form.sync?.name}`,
      glyph: "share",
      hidden: sharingOf(form) !== "back",
      run: () => actions.syncBack(form),
    },
    {
      text: "Unlock",
      glyph: "unlock",
      hidden: !form.lockedBy || !form.editable,
      // Shown for a locked document that is editable, the case in which "Delete" is hidden.
      run: () => actions.unlockForm(form),
    },
    {
      text: "History",
      glyph: "clock-rotate-left",
      run: showHistory,
    },
    watchEntry([form], browser),
  ];
}

/**
 * "Share To Partner" needs the answer "partner" from `sharingOf`, while "Send to" among the record
 * entries needs "back", so one document never offers both.
 */
function sharingEntries(form: FormIO, { list: { actions } }: RemoteFormsController): MenuEntry[] {
  return [
    {
      text: "Manage Access",
      glyph: "users",
      hidden: !form.permissible,
      run: () => actions.showManageFormAccess(form),
    },
    { text: "Copy Link", glyph: "link", run: () => actions.copyFormUrl(form) },
    {
      text: "Share To Partner",
      glyph: "share",
      hidden: sharingOf(form) !== "partner",
      run: () => actions.showFormSharing(form),
    },
  ];
}
