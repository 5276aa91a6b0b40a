/*
 * Lays out the editor of one task: a header, then the choice of a type or the form, and a bar of
 * actions. The model's step decides which of the two is shown, and the bar follows the same step,
 * so they change together. Clicks go to the TaskEditorModel, and the components, being observers,
 * redraw when it changes.
 */
import { observer } from "mobx-react-lite";
import { type ReactNode, useId } from "react";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Mask } from "../../ui/windows/Mask";
import { ActionBar, DialogContent, DialogHeader } from "../frames/dialogPieces";
import { useUnsavedProgress } from "../frames/UnsavedProgressContext";
import "./editor.css";
import { TaskEditorForm } from "./TaskEditorForm";
import type { TaskEditorModel } from "./TaskEditorModel";
import { TaskTypeSelection } from "./TaskTypeSelection";

interface TaskEditorProps {
  editor: TaskEditorModel;
  additionalHeaderButtons?: ReactNode;
}

export const TaskEditor = observer(({ editor, additionalHeaderButtons }: TaskEditorProps) => {
  const { t } = useTranslate();
  // The submit button lies in the action bar, outside the form element, so the two are tied by
  // this id.
  const formId = useId();
  useUnsavedProgress(editor.form.isDirty);
  return (
    <div className="task-editor">
      <DialogHeader
        title={t(editor.task.id ? "tasks.editor.edit-task-header" : "tasks.editor.create-task-header")}
        buttons={additionalHeaderButtons}
        onClose={() => editor.askToClose()}
      />
      <DialogContent>
        {editor.step === "SelectType" ? (
          <TaskTypeSelection editor={editor} />
        ) : (
          <TaskEditorForm editor={editor} formId={formId} />
        )}
        <Mask text={editor.form.maskText} />
      </DialogContent>
      <TaskEditorActions editor={editor} formId={formId} />
    </div>
  );
});

const TaskEditorActions = observer(({ editor, formId }: { editor: TaskEditorModel; formId: string }) => {
  const { t } = useTranslate();
  const { task, step, form, typeChoice, isBusy } = editor;
  const label = t(task.id ? "tasks.editor.edit-button-label" : "tasks.editor.create-button-label");
  // No form is on the page in this step, so the button confirms the type instead of submitting,
  // and is disabled until one is selected.
  if (step === "SelectType")
    return (
      <ActionBar
        primaryAction={{ label, disabled: !typeChoice.selected, onClick: () => editor.confirmType() }}
      />
    );
  // Offered only for a task with an id. The model asks the user before it deletes.
  const deletion = {
    label: t("tasks.editor.delete-button-label"),
    disabled: isBusy,
    onClick: () => editor.delete(),
  };
  return (
    <ActionBar
      primaryAction={{ label, form: formId, disabled: !form.canSubmit || isBusy }}
      tertiaryAction={task.id ? deletion : undefined}
    />
  );
});
