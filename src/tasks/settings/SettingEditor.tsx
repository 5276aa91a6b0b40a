/*
 * Puts a record's fields into a form, with a frame of buttons around it, and carries a click on to
 * storage and back to the grid. Submitting goes through the form model to saveSetting, deleting
 * goes to deleteSetting, and both call onBackToGrid after they have succeeded. Cancel and the back
 * button share one path, which asks first if something was changed. The frame holds no state of
 * its own: texts and handlers come from SettingEditor.
 */
import { observer } from "mobx-react-lite";
import { type FormEvent, type ReactNode, useId } from "react";
import type { New } from "../../embedded/records/taskSettings";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { Mask } from "../../ui/windows/Mask";
import type { FormModel } from "../controls/FormModel";
import { ActionBar } from "../frames/dialogPieces";
import { showConfirmDialog } from "../frames/showConfirmDialog";
import { useUnsavedProgress } from "../frames/UnsavedProgressContext";
import { deleteSetting, type Setting, type SettingKind, saveSetting } from "./SettingKind";

export interface EditorProps<T> {
  /** None for a new one. */
  record: T | undefined;
  onBackToGrid: () => void;
}

interface SettingEditorProps<T extends Setting, Values extends object> extends EditorProps<T> {
  kind: SettingKind<T>;
  form: FormModel<Values>;
  /**
   * Applied to the current values and to those from before, since saveSetting lays both over the
   * edited record. Fields it leaves out keep what that record holds.
   */
  toRecord(values: Values): New<T>;
  /** Something that saving needs has not been loaded. */
  isWaiting?: boolean;
  children: ReactNode;
}

/** The editor of a type, a status or a category, around its fields. After a failure it stays as it is. */
export const SettingEditor = observer(function SettingEditor<T extends Setting, Values extends object>(
  props: SettingEditorProps<T, Values>,
) {
  const { kind, record, form, toRecord, isWaiting = false, onBackToGrid, children } = props;
  const { t } = useTranslate();
  const formId = useId();
  const canSubmit = form.canSubmit && !isWaiting;
  // Tells the page around the editor about changes, so that its menu can ask before another page
  // takes the editor's place.
  useUnsavedProgress(form.isDirty);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // The condition that disables the button counts here too, so that a submit event raised in
    // another way saves nothing.
    if (!canSubmit) return;
    await form.submit((values, before) =>
      saveSetting(kind, record, toRecord(values), toRecord(before), form.key),
    );
    // Not reached when the awaited submit rejects, which leaves the editor on the screen.
    onBackToGrid();
  };
  const cancel = async () => {
    const question = {
      title: `${t(record ? "action-title.cancel-edit" : "action-title.cancel-creation")}?`,
      content: t("action-description.unsaved-progress"),
      primaryAction: t("action-button-label.yes-cancel"),
      secondaryAction: t(record ? "action-button-label.keep-editing" : "action-button-label.keep-creating"),
    };
    // An unchanged form closes at once. Otherwise the answer decides, and a refusal leaves the
    // editor open.
    if (!form.isDirty || (await showConfirmDialog(question))) onBackToGrid();
  };
  const remove = async () => {
    // A new record has nothing to delete, and deleteSetting gives false when the user declines.
    // Either way the editor stays.
    if (record && (await deleteSetting(kind, record))) onBackToGrid();
  };

  return (
    <SettingsEditorFrame
      subjectTitle={t(`${kind.texts}.title.singular`)}
      subTitle={record?.name}
      backButtonLabel={t(`${kind.texts}.title.plural`)}
      isCreateNew={!record}
      onCancelClick={cancel}
      onDeleteClick={remove}
      submitFormId={formId}
      isSubmitDisabled={!canSubmit}
    >
      <form id={formId} noValidate onSubmit={submit}>
        {children}
        <Mask text={form.maskText} />
      </form>
    </SettingsEditorFrame>
  );
});

interface SettingsEditorFrameProps {
  subjectTitle: string;
  /**
   * The stored name, not the one being typed. Without it, the paragraph is left out.
   */
  subTitle?: string;
  backButtonLabel: string;
  isCreateNew: boolean;
  /** For the back button, too. */
  onCancelClick: () => void;
  onDeleteClick: () => void;
  /**
   * The primary button is drawn outside the form element, so it needs this id to submit it.
   */
  submitFormId: string;
  isSubmitDisabled: boolean;
  children: ReactNode;
}

function SettingsEditorFrame(props: SettingsEditorFrameProps) {
  const { subjectTitle, subTitle, isCreateNew, onCancelClick, onDeleteClick, children } = props;
  const { t } = useTranslate();
  return (
    <div className="settings-editor">
      <header>
        <Button look="text" glyph="chevron-left" onClick={onCancelClick}>
          {props.backButtonLabel}
        </Button>
        <h2>
          {t(isCreateNew ? "action-button-label.create" : "action-button-label.edit")} {subjectTitle}
        </h2>
        {subTitle && <p>{subTitle}</p>}
      </header>
      {children}
      <ActionBar
        tertiaryAction={
          isCreateNew ? undefined : { label: t("drawer.delete-button-label"), onClick: onDeleteClick }
        }
        secondaryAction={{ label: t("drawer.cancel-button-label"), onClick: onCancelClick }}
        primaryAction={{
          label: t(isCreateNew ? "drawer.create-button-label" : "drawer.edit-button-label"),
          form: props.submitFormId,
          disabled: props.isSubmitDisabled,
        }}
      />
    </div>
  );
}
