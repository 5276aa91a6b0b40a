/*
 * Shows the embedded task page and carries out what it asks of the portal: creating documents for
 * a task, opening linked ones, and clearing up after a task is deleted. News also travels the
 * other way, as removed documents make the task store reload. Unlike the settings tab, this one
 * doesn't override deactivate, so the page stays mounted and learns from isActive whether it is in
 * view.
 */
import { app } from "../../core/app";
import { EmbeddedHost } from "../../core/embedding/EmbeddedHost";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { SessionWatch } from "../../core/session/SessionWatch";
import { Forms } from "../../data/documents/Forms";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { NewForm } from "../../forms/newDocuments/NewForm";
import { viewDocument } from "../../forms/viewDocument";
import { type AnyController, view } from "../../ui/screens";
import type { TaskFormActions } from "../editor/TaskEditorContext";
import { AbstractEmbeddedTabViewController } from "./AbstractEmbeddedTabViewController";

/** The Tasks tab. Its page stays while other tabs are shown. */
class TaskManagementController extends AbstractEmbeddedTabViewController {
  protected readonly alias = "vexo-portal-taskmanagement";

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    // Bound to the controller's end, so the listener goes with the tab. The reload runs on its
    // own, and the event doesn't wait for it.
    FormsRemote.events.on("remove", (forms) => void updateTaskStore(forms), this.ended);
    this.followTabs();
  }

  createTaskOutputForm: TaskFormActions["createTaskOutputForm"] = async (
    forms,
    templateIds,
    taskEventId,
    done,
  ) => {
    const result = await NewForm.create(this, { taskEventId, forms, templateIds, allowDeselect: false });
    // Without a result, done isn't called and nothing is refreshed or opened.
    if (!result) return;
    done(result);
    // Three outcomes: documents created remotely refresh the remote list, a single local one is
    // opened, and a local batch opens nothing, as there is no one document to show.
    if (result.createRemote) this.setInherited("refreshRemoteForms", true);
    else if (!result.isBatchCreate) app.fire("opensavedform", result.form);
  };

  /** The task's documents lose their tasks icons. */
  onAfterTaskDelete = (taskId: string): void => {
    this.setInherited("refreshRemoteForms", true);
    for (const form of Forms.records) if (form.taskEventId === taskId) form.set({ taskEventId: undefined });
  };

  openTaskLinkedForm = async (formId: string, isLocal: boolean): Promise<void> => {
    // This is false when the document isn't local and empty when no record is found. Either way
    // the document is opened by its id instead.
    const local = isLocal && Forms.findBy("formId", formId);
    if (local) app.fire("opensavedform", local);
    else await this.attempt(() => viewDocument(this, formId));
  };
}

/** Deleted documents have left their tasks. */
async function updateTaskStore(removed: readonly FormIO[]): Promise<void> {
  // One reload serves the whole batch, and none is made when no removed document had tasks. The
  // service is asked for only then.
  if (removed.some((form) => form.hasTaskEvents))
    await (await ZaduVoz.getAppService()).getTaskService().reloadTasks();
}

export default view(TaskManagementController, (tab: TaskManagementController) => {
  const {
    createTaskOutputForm,
    openTaskLinkedForm,
    onAfterTaskDelete,
    setBeforeTabChangeCallback: setBeforeTabChange,
    isActive,
  } = tab;
  if (!tab.hasPage) return null;
  return (
    <SessionWatch>
      <EmbeddedHost
        key={tab.pageKey}
        componentName="VexoTaskManagementPage"
        props={{ createTaskOutputForm, openTaskLinkedForm, onAfterTaskDelete, setBeforeTabChange, isActive }}
      />
    </SessionWatch>
  );
});
