/*
 * Shows the fields of a task and passes a valid submission on to the model. A new task gets the
 * fields alone; a stored one gets two tabs, and which of them is active lives in the store, so
 * that other components can choose it too. The values belong to the model's form, while a
 * FieldForm made here validates the fields before editor.submit is called.
 */
import { observer } from "mobx-react-lite";
import { type FormEvent, useState } from "react";
import { TextField } from "../../embedded/controls/TextField";
import { selectPendingTaskEditorState } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { FormOfFields } from "../../ui/fields/Field";
import { FieldForm } from "../../ui/fields/FieldForm";
import { Tabs } from "../../ui/layouts/Tabs";
import type { TaskEditorModel } from "./TaskEditorModel";
import { TaskLinkedForms } from "./TaskLinkedForms";
import {
  OthersDecisions,
  TaskAssigneeField,
  TaskDateFields,
  TaskMembersField,
  TaskPriorityField,
  TaskStatusField,
  TaskTypeField,
} from "./taskFields";

interface TaskEditorFormProps {
  editor: TaskEditorModel;
  /** By this id, the editor's button submits the form. */
  formId: string;
}

/** The fields of a task, and for a stored one its documents on a second tab. */
export const TaskEditorForm = observer(({ editor, formId }: TaskEditorFormProps) => {
  const { t } = useTranslate();
  const { id } = editor.task;
  // TaskLinkedForms stores "Forms" here before it leaves for a document; with no tab stored, the
  // general one is shown.
  const { activeFormTab = "General" } = selectPendingTaskEditorState(store);
  // Kept as state so that submit validates the same object that the fields are given through
  // FormOfFields, whatever the number of renders.
  const [fields] = useState(() => new FieldForm());
  const submit = (event: FormEvent) => {
    // Without this the browser would send the form itself and load a page.
    event.preventDefault();
    if (fields.validate()) void editor.submit();
  };
  const general = (
    <FormOfFields value={fields}>
      <GeneralFields editor={editor} />
    </FormOfFields>
  );
  // Built only while its tab is active, so the linked documents aren't requested before the user
  // opens the tab.
  const forms = id && activeFormTab === "Forms" && <TaskLinkedForms editor={editor} taskId={id} />;
  return (
    <form id={formId} className="task-form" noValidate onSubmit={submit}>
      {id ? (
        <Tabs
          label={t("tasks.title.singular")}
          active={activeFormTab}
          onActivate={(tab) =>
            store.tasks.setPendingTaskEditorActiveFormTab(tab === "Forms" ? tab : "General")
          }
          pages={[
            { id: "General", text: t("tasks.editor.tabs.general"), content: general },
            { id: "Forms", text: t("tasks.editor.tabs.forms"), content: forms },
          ]}
        />
      ) : (
        general
      )}
    </form>
  );
});

/**
 * Every field works on the model's form, so nothing typed is held here. Only a new task asks for
 * the focus in its title.
 */
const GeneralFields = observer(({ editor: { form, task } }: { editor: TaskEditorModel }) => {
  const { t } = useTranslate();
  return (
    <div className="form-fields">
      <TaskTypeField form={form} />
      <TextField
        label={`${t("tasks.fields.title.label")}*`}
        placeholder={t("tasks.fields.title.placeholder")}
        autoFocus={!task.id}
        {...form.field("title")}
      />
      <TaskStatusField form={form} />
      <TextField
        label={t("tasks.fields.description.label")}
        placeholder={t("tasks.fields.description.placeholder")}
        rows={[3, 10]}
        {...form.field("description")}
      />
      <TaskPriorityField form={form} />
      <TaskAssigneeField form={form} />
      <TaskMembersField form={form} />
      <TaskDateFields form={form} />
      <OthersDecisions form={form} />
    </div>
  );
});
