/*
 * Lists the input and output documents of a stored task, opens them and starts new output ones.
 * The server's answer comes through useAnswer, the documents in progress come from the store, and
 * the output list merges both. Opening and creating are left to the host from TaskEditorContext;
 * without a provider those calls do nothing. Both pass mayLeave first, since they lead away from
 * the editor.
 */
import { observer } from "mobx-react-lite";
import { useContext, useState } from "react";
import { LoadingOverlay } from "../../embedded/controls/LoadingOverlay";
import type { LinkedForm } from "../../embedded/records/Task";
import { service } from "../../embedded/services";
import { selectTaskTypeById } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { Glyph } from "../../ui/Glyph";
import { useAnswer } from "../controls/useAnswer";
import { TitledList, type TitledListEntry } from "../frames/TitledList";
import { TaskEditorContext } from "./TaskEditorContext";
import type { TaskEditorModel } from "./TaskEditorModel";

/** The documents that a task was made from, and those made for it: on the server, or in progress on this device. */
export const TaskLinkedForms = observer(({ editor, taskId }: { editor: TaskEditorModel; taskId: string }) => {
  const { t } = useTranslate();
  const host = useContext(TaskEditorContext);
  // Only a change of this number matters: it is a dependency of the request, so raising it fetches
  // the lists again.
  const [creations, setCreations] = useState(0);
  const local = Object.values(store.localForms.state.forms).filter(
    ({ taskEventId }) => taskEventId === taskId,
  );
  const localIds = local.map(({ formId }) => formId);
  // The ids are joined to one text because localIds is a new array on each render and would count
  // as a change each time. When a document joins or leaves the local ones, the text differs and
  // the request is sent again.
  const { answer, isLoading } = useAnswer(
    () => service("ITaskService").fetchLinkedFormsByTaskId(taskId),
    [taskId, localIds.join(), creations],
    // Without the server, the documents of this device are still listed, and can be opened.
    { isQuiet: true },
  );
  const { inputForms = [], outputForms = [] } = answer ?? {};

  // Without an answer inputForms is empty even if the task has inputs, and create would pass none
  // of them on. The button stays disabled until they are known.
  const lacksInputs = !answer && Boolean(editor.task.inputFormIds?.length);

  const mayLeave = async () => {
    if (!(await editor.showBeforeExitDialog())) return false;
    // Reached when nothing was changed or the user has agreed to lose the changes, so they are
    // dropped before leaving.
    editor.form.reset();
    return true;
  };
  const open = async (id: string, isLocal: boolean) => {
    if (!(await mayLeave())) return;
    // Set before the document opens, as TaskEditorForm reads its active tab from this state.
    store.tasks.setPendingTaskEditorState({ selectedTaskId: taskId, activeFormTab: "Forms" });
    await host?.openTaskLinkedForm(id, isLocal);
  };
  const create = async () => {
    if (!(await mayLeave())) return;
    const forms = inputForms.map(({ id, templateId }) => ({ formId: id, templateId }));
    const templateIds = selectTaskTypeById(store, editor.task.taskEventTypeId)?.outputTemplateIds ?? [];
    await host?.createTaskOutputForm(forms, templateIds, taskId, ({ createRemote, isBatchCreate }) => {
      if (createRemote || isBatchCreate) setCreations((count) => count + 1);
    });
  };
  // Calls from map wrap this in a function of one argument; passed directly, it would take the
  // index for isLocal.
  const entryOf = ({ id, title }: Omit<LinkedForm, "templateId">, isLocal = false): TitledListEntry => ({
    id,
    text: title || t("tasks.editor.linked-forms.untitled-form"),
    description: isLocal ? t("tasks.editor.linked-forms.in-progress") : undefined,
    startAdornment: <Glyph code="file-lines" outlined />,
    onClick: () => open(id, isLocal),
  });

  // An output document that is both on the server and in progress here is listed once, as the
  // local one.
  return (
    <div className="linked-forms">
      <TitledList
        heading={t("tasks.editor.linked-forms.input-forms-header")}
        headingIcon="file-import"
        itemList={inputForms.map((form) => entryOf(form))}
      />
      <TitledList
        heading={t("tasks.editor.linked-forms.output-forms-header")}
        headingIcon="file-export"
        headingActions={
          <Button look="text" glyph="plus" disabled={isLoading || lacksInputs} onClick={create}>
            {t("tasks.editor.linked-forms.create-output-form-button.label")}
          </Button>
        }
        itemList={[
          ...outputForms.filter(({ id }) => !localIds.includes(id)).map((form) => entryOf(form)),
          ...local.map(({ formId, title }) => entryOf({ id: formId, title }, true)),
        ]}
      />
      {isLoading && <LoadingOverlay />}
    </div>
  );
});
