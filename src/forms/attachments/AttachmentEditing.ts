/*
 * Turns the grid's edit events into changes of the rows and sends those on. A tick for the
 * window's field goes to the document's `tie`, the other ticks to its `change`, and all other
 * cells to a PUT request of their own. Rows change first and are saved afterwards: `takeChange`
 * hands out the old values, which are loaded again when sending fails. Values wait for each other
 * in one queue, while ticks are saved side by side.
 */
import { runInAction } from "mobx";
import type { ChangedFrom } from "../../base/values/applyChange";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { UI } from "../../ui/UI";
import { gatherCustomValues } from "../customFields/customValues";
import type { Attachment } from "./Attachment";
import type { AttachmentsController } from "./AttachmentsController";

/** What is ticked in the rows: that an attachment belongs to the window's field, and who else sees it. */
export type Tick = "selected" | "passToChildren" | "passToPartners";

/** Keeps what users change in the rows. What the server refuses is put back. */
export class AttachmentEditing {
  /** Values are saved one at a time, so that the last one holds. */
  #saving: Promise<unknown> = Promise.resolve();

  constructor(readonly window: AttachmentsController) {
    const { events } = window.grid;
    events.on("beforeedit", ({ record, field }) => this.canEdit(record, field));
    events.on("validateedit", (change) => this.#asksFirst(change));
    events.on("edit", (change) => void this.#keep(change));
  }

  canEdit(row: Attachment, field: string | undefined): boolean {
    const { isDesignMode, isFromPartner, hasSingleDefaultAttachmentType } = this.window.model;
    if (isTick(field)) return row.isOpenToChanges;
    if (row.deletedAt || (row.type === "template" && !isDesignMode)) return false;
    if (field !== "attachmentTypeId") return true;
    // With a single default type, a row that has a type keeps it, but a row without one can still
    // be given it.
    return !isFromPartner && !(hasSingleDefaultAttachmentType && row.attachmentTypeId);
  }

  /** Who sees many attachments at once is for administrators to decide, once others can have the document. */
  canTickAll(tick: Tick): boolean {
    const isAdmin = Account.getUser()?.roles.includes("Admin") ?? false;
    return tick === "selected" || this.window.document?.isPhantom || isAdmin;
  }

  async tickAll(tick: Tick, isOn: boolean): Promise<void> {
    if (!this.canTickAll(tick)) return;
    // Rows that stand as wanted are left out, so nothing is sent for them.
    const rows = this.window.model.shown.filter((row) => row.isOpenToChanges && row[tick] !== isOn);
    runInAction(() => {
      for (const row of rows) row.set({ [tick]: isOn }, "edit");
    });
    await Promise.all(rows.map((row) => this.#keepTick(row, tick)));
  }

  /** Another type has other custom fields, so the user is asked before their values go. */
  #asksFirst(change: CellChange<Attachment>): boolean {
    const { record, field, originalValue, value } = change;
    if (field !== "attachmentTypeId" || !originalValue) return true;
    // The answer comes only after this handler has returned, so the edit is dropped here, and
    // `#changeType` sets the new type itself once the user agrees. A row that had no type loses
    // nothing and skips the question.
    change.cancel = true;
    void this.#changeType(record, value as string | null);
    return false;
  }

  async #changeType(row: Attachment, typeId: string | null): Promise<void> {
    const message = "By changing the type, all custom values will be reset. Continue?";
    if (!(await UI.confirm("Change Type?", message))) return;
    row.changeType(typeId);
    await this.#keepValues(row);
  }

  #keep({ record, field }: CellChange<Attachment>): Promise<void> {
    return isTick(field) ? this.#keepTick(record, field) : this.#keepValues(record);
  }

  async #keepTick(row: Attachment, tick: Tick): Promise<void> {
    if (tick === "selected") this.#tie(row);
    else await this.#share(row, tick);
  }

  #tie(row: Attachment): void {
    const { document, model } = this.window;
    const { key = "" } = model;
    // The key is taken out before it may be added, so it never stands twice. With the key "b", the
    // keys ["a", "b"] become ["a", "b"] when ticked and ["a"] when not.
    const others = row.keys.filter((other) => other !== key);
    row.set({ keys: row.selected ? [...others, key] : others });
    // Counts the new keys as saved, so that a later `takeChange` doesn't hand them out with
    // another change.
    row.commit();
    document?.tie(row);
    this.window.tell([key]);
  }

  async #share(row: Attachment, tick: Exclude<Tick, "selected">): Promise<void> {
    const { document, savingText } = this.window;
    // Read before the wait, since the row may be ticked again meanwhile. If sending `true` fails,
    // the tick goes back to `false`.
    const isOn = row[tick];
    const before = row.takeChange();
    const save = async () => document?.change(row, before);
    const isKept = await (document?.isPhantom
      ? save().then(() => true)
      : this.window.attempt(save, savingText));
    if (!isKept) row.load({ ...before, [tick]: !isOn });
  }

  #keepValues(row: Attachment): Promise<void> {
    // The old values are taken now, but the new ones are read when the save's turn comes. Taken
    // later, they would mix with those of the next edit.
    const before = row.takeChange();
    const saved = this.#saving.then(() => this.#saveValues(row, before));
    // A rejected promise would make `then` skip each save after it.
    this.#saving = saved.catch(() => undefined); // the caller gets the failure
    return saved;
  }

  async #saveValues(row: Attachment, before: ChangedFrom): Promise<void> {
    const { attachmentId, attachmentTypeId = null, editedValues: customValues, tenantId } = row;
    const { form } = this.window.model;
    const changes = { attachmentTypeId, customValues };
    // In the row each custom value is a member of its own; they are gathered here to have the same
    // shape as the new ones.
    const changedFrom = { ...before, customValues: gatherCustomValues(before) };
    const isForeign = tenantId !== Account.getUser()?.tenantId;
    // Without an id there is no request, and the change goes only into the row and the owner's
    // entries.
    if (attachmentId) {
      try {
        const url = `attachments/${encodeURIComponent(attachmentId)}/`;
        const params = { formId: isForeign ? form?.formId : undefined };
        await Request.send("PUT", { url, params, jsonData: { ...changes, changedFrom } });
      } catch {
        row.load(before); // the failure has been reported
        return;
      }
    }
    row.load({ customValues });
    this.window.owner?.update(row, changes);
  }
}

function isTick(field: string | undefined): field is Tick {
  return field === "selected" || field === "passToChildren" || field === "passToPartners";
}
