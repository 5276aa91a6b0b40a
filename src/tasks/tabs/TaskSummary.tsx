import { app } from "../../core/app";
import { EmbeddedHost } from "../../core/embedding/EmbeddedHost";
import { Forms } from "../../data/documents/Forms";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { FloatingPanel } from "../../ui/panels/FloatingPanel";
import { ViewController, view } from "../../ui/screens";
import type { CloseReason } from "../../ui/windows/Layer";

class TaskSummaryController extends ViewController<{ at: Element; formId: string; formTitle?: string }> {
  /** Phones and small screens have no Tasks tab to lead to. */
  get hasTasksTab(): boolean {
    return (
      Boolean(this.inherited("enableTaskManagement")) &&
      !this.inherited("isSmallScreen") &&
      !this.inherited("isMobileDevice")
    );
  }

  onRowClick = (): void => {
    this.end();
    app.fire("switchtab", "vexo-portal-taskmanagement");
  };

  /** The document loses its tasks icon, at which the panel stands, once the panel is closed. */
  onNoTasks = (): void => this.whenEnded(() => dropTasks(this.inputs.formId));

  /** The click that closes the panel must not open the document behind it. */
  onOutsideClick = (event: Event): void => {
    event.stopPropagation();
    event.preventDefault();
    this.end();
  };

  /** A press beside the panel leaves it open until that click. */
  onClose = (reason: CloseReason): void => {
    if (reason !== "outside") this.end();
  };
}

function dropTasks(formId: string): void {
  FormsRemote.find(formId)?.load({ hasTaskEvents: false, taskEventId: null });
  Forms.findBy("formId", formId)?.set({ taskEventId: undefined });
}

export default view(TaskSummaryController, (summary: TaskSummaryController) => {
  const { inputs, onOutsideClick, onNoTasks, onClose } = summary;
  const onRowClick = summary.hasTasksTab ? summary.onRowClick : undefined;
  const { at, formId, formTitle } = inputs;
  return (
    <FloatingPanel at={at} align="tr-br?" label="Tasks" takesFocus onClose={onClose}>
      <EmbeddedHost
        componentName="VexoTaskSummaryPanel"
        props={{ formId, formTitle, onRowClick, onOutsideClick, onNoTasks }}
      />
    </FloatingPanel>
  );
});
