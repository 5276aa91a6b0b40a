import { showGhostMessage } from "../../embedded/EventName";
import type { New } from "../../embedded/records/taskSettings";
import { reloadIfFailed } from "../../embedded/services/reloadIfFailed";
import { translate as t } from "../../embedded/translations/useTranslate";
import { type Confirmation, showConfirmDialog } from "../frames/showConfirmDialog";

export interface Setting {
  id: string;
  name: string;
}

/** One kind of record on the settings page: what it is called, and how it is stored. */
export interface SettingKind<T extends Setting> {
  texts: "task-types" | "task-statuses" | "business-categories";
  /** Loads all records from the server, and what they name, whatever the store holds. */
  load(): Promise<unknown>;
  /** Sent again under its key, a new record is made once. */
  create(record: New<T>, key: string): Promise<void>;
  update(record: T, before: T): Promise<void>;
  remove(record: T): Promise<void>;
  /** In place of the usual question before deleting. */
  deleteQuestion?(): Confirmation;
}

/** Stores the values as a new record, or over those from before in the one that was edited, and says so. */
export async function saveSetting<T extends Setting>(
  kind: SettingKind<T>,
  edited: T | undefined,
  values: New<T>,
  before: New<T>,
  key: string,
): Promise<void> {
  const type = t(`${kind.texts}.title.singular`);
  if (edited) {
    const record = { ...edited, ...values };
    await reloadIfFailed(kind.update(record, { ...edited, ...before }), kind.load);
    showGhostMessage(t("ghost-message.update-success", { type, name: record.name }));
  } else {
    await reloadIfFailed(kind.create(values, key), kind.load);
    showGhostMessage(t("ghost-message.create-success", { type }));
  }
}

/** Asks first. Returns whether the record is gone. */
export async function deleteSetting<T extends Setting>(kind: SettingKind<T>, record: T): Promise<boolean> {
  const { name } = record;
  const question = kind.deleteQuestion?.() ?? {
    title: `${t("action-title.confirm-delete")}?`,
    content: `${t("action-button-label.delete")} '${name}'?`,
    primaryAction: t("action-button-label.yes-delete"),
    secondaryAction: t("action-button-label.cancel"),
  };
  if (!(await showConfirmDialog({ ...question, isDestructive: true }))) return false;
  await reloadIfFailed(kind.remove(record), kind.load);
  showGhostMessage(t("ghost-message.delete-success", { type: t(`${kind.texts}.title.singular`), name }));
  return true;
}
