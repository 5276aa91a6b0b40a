/*
 * Opens the task editor in a window for a task that isn't stored yet. While open is false nothing
 * is mounted, so closing drops the model with all that was typed, and the next opening builds
 * another.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import type { Task } from "../../embedded/records/Task";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { classNames } from "../../ui/classNames";
import { Window } from "../../ui/windows/Window";
import type { SelectedForm } from "../screens";
import { TaskEditor } from "./TaskEditor";
import { TaskEditorModel } from "./TaskEditorModel";

export interface TaskEditorPromptProps {
  open: boolean;
  selectedForms: readonly SelectedForm[];
  onAfterTaskCreate?: (task: Task) => void;
  onEditorClose: () => void;
}

/** The dialog that makes a task of documents. Each opening starts anew. */
export function TaskEditorPrompt({ open, ...rest }: TaskEditorPromptProps) {
  return open ? <TaskEditorDialog {...rest} /> : null;
}

/**
 * A task without an id is at the step SelectType or Edit. In Edit the window gets no onClose,
 * which leaves closing to the editor's header, where the user is asked about unsaved changes.
 */
const TaskEditorDialog = observer((props: Omit<TaskEditorPromptProps, "open">) => {
  const { t } = useTranslate();
  // The model is built from the props of the first render and kept until the dialog is unmounted.
  const [editor] = useState(() => new TaskEditorModel({}, props));
  return (
    <Window
      title={t("tasks.editor.create-task-header")}
      toolbar={<span hidden />}
      className={classNames("task-editor-dialog", editor.isAsking && "stands-back")}
      width={600}
      height={740}
      onClose={editor.step === "Edit" ? undefined : () => editor.close()}
    >
      <TaskEditor editor={editor} />
    </Window>
  );
});
