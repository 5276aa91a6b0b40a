import { firstFiles } from "../../../base/entries/firstContents";
import { raise } from "../../../base/events/raise";
import { shownFiles } from "../../../base/templates/fieldMedia";
import { templateFilesOf } from "../../../base/templates/formerSettings";
import type { AttachmentEntry } from "../../../data/documents/AttachmentEntry";
import { FileIO } from "../../../data/files/FileIO";
import type { FileRef } from "../../../data/files/FileRef";
import { FileService } from "../../../data/files/FileService";
import type { Component } from "../../../ui/Component";
import type { AttachmentButton } from "../../controls/buttons/AttachmentButton";
import { type FileControl, showsFile } from "../../controls/kinds";
import type { OpenForm } from "../OpenForm";
import { hideEmpty } from "./prepareField";

/** Lets a component show its files, from the device or from the server. */
export function prepareFiles(form: OpenForm, component: Component): void {
  if (!showsFile(component)) return;
  const { dataKey, itemId } = component;
  if (form.mode === "print") component.set({ showsFullSize: true });
  const sourceKey = dataKey && form.repeaters.toSource(dataKey);
  const isOwn = ({ key }: FileRef) => key === sourceKey || key === itemId;
  const { document, template, mode } = form;
  const ofTemplate = mode === "design" ? template.files : templateFilesOf(document, template);
  const files = shownFiles(firstFiles(document.files.filter(isOwn)), ofTemplate.filter(isOwn));
  if (files.length === 0) hideEmpty(form, component);
  for (const file of files) {
    const property = file.property ?? "src";
    // A file with an address isn't on this device yet: the name in the store is that of the device that sent it.
    if (file.url) showAddress(form, component, file.url, property);
    else if (file.storeId || file.fileId) void showStored(component, file, property);
  }
}

/** A drawing has notes beside its files. */
export function prepareDrawing(form: OpenForm, drawing: Component): void {
  prepareFiles(form, drawing);
  const notes = drawing.dataKey && form.document.getValue(`${drawing.dataKey}-notes`);
  if (typeof notes === "string") drawing.set({ notes: readNotes(notes) });
}

/** Shows on a button how many files are attached under its key, and which. */
export function prepareAttachmentButton(form: OpenForm, button: AttachmentButton): void {
  const { dataKey } = button;
  if (!dataKey) return;
  const isFiledHere = ({ keys }: AttachmentEntry) => keys?.includes(dataKey);
  const own = form.document.attachments.filter((each) => isFiledHere(each) && !each.deletedAt);
  const attachments = [...own, ...form.template.attachments.filter(isFiledHere)];
  button.set({ inputCount: own.length, attachments });
  if (attachments.length === 0) hideEmpty(form, button);
  if (form.mode !== "enabled") return;
  if (button.isReady) button.validate();
  else button.silently(() => button.validate()); // its page isn't whole yet
}

async function showStored(control: FileControl, file: FileRef, property: string): Promise<void> {
  try {
    // Not all that a template had once is on the device.
    await FileIO.download([file]);
    const address = await FileService.getURL(file.storeId!, control.ended);
    if (control.isDestroyed) return;
    control.setSrc(address, property);
    if (file.key === control.itemId) control.set({ [`${property}Lock`]: true });
  } catch {
    if (control.isDestroyed) return;
    control.setLoadingFailed(property);
    const { storeId, fileId } = file;
    raise({ msg: `Missing file (storeId: ${storeId}, fileId: ${fileId})`, sourceClass: "prepareFiles" });
  }
}

/** The server's image resizer sends pictures no larger than they are shown. */
function showAddress(form: OpenForm, control: FileControl, url: string, property: string): void {
  if (!url.includes("imageresizer")) {
    control.set({ [property]: url });
    return;
  }
  const factor = form.mode === "print" ? Number(control.get("printSizeFactor") ?? 1) : 1;
  const limit = (name: string, size: unknown) => {
    const pixels = Number(size) * factor; // a width can also be "100%"
    return pixels > 0 ? `&${name}=${pixels}` : "";
  };
  control.set({
    [property]: url + limit("maxwidth", control.width) + limit("maxheight", control.height),
    initialURLs: { ...(control.get("initialURLs") as object | undefined), [property]: url },
  });
}

function readNotes(text: string): unknown[] {
  try {
    const notes: unknown = JSON.parse(text);
    return Array.isArray(notes) ? notes : [];
  } catch {
    raise({ msg: `Unreadable notes of a drawing: ${text.slice(0, 100)}` });
    return [];
  }
}
