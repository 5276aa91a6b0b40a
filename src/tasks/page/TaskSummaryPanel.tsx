/*
 * Shows the tasks of one document in a small card and leads from there to the task page. The rows
 * come from the server through tasksOf, while the way to the page runs through the shared store: a
 * click leaves the wanted task, or the document as a filter, in the store and then calls the
 * host's onRowClick. TaskPageModel follows these store values and opens the task or requests the
 * filtered list. The host also hears of clicks outside the card and of an empty result.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { RequestError } from "../../base/transfer/http";
import { LoadingOverlay } from "../../embedded/controls/LoadingOverlay";
import type { TaskSummary } from "../../embedded/records/Task";
import { service } from "../../embedded/services";
import { selectTaskStatusById } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { Glyph } from "../../ui/Glyph";
import { accentColorKey, StatusChip } from "../controls/chips";
import { useAnswer } from "../controls/useAnswer";
import "../frames/frames.css";
import "./page.css";

export interface TaskSummaryPanelProps {
  formId: string;
  formTitle?: string;
  /** The task page knows by then what to show: the host opens that page. Without this, the tasks are only listed. */
  onRowClick?(): void;
  onOutsideClick(event: MouseEvent): void;
  /** All tasks of the document are gone. */
  onNoTasks(): void;
}

/** The tasks of one document. */
export const TaskSummaryPanel = observer(
  ({ formId, formTitle, onRowClick, onOutsideClick, onNoTasks }: TaskSummaryPanelProps) => {
    const { t } = useTranslate();
    const card = useRef<HTMLDivElement>(null);
    const taskId = store.localForms.state.forms[formId]?.taskEventId;
    const { answer: tasks, isLoading } = useAnswer(() => tasksOf(formId, taskId), [formId, taskId]);

    // Undefined, as when no answer is there, doesn't count as none: it takes an empty list for the
    // host to hear onNoTasks.
    const hasNone = tasks?.length === 0;
    useEffect(() => {
      if (hasNone) onNoTasks();
    }, [hasNone, onNoTasks]);

    useEffect(() => {
      // In the capture phase on the window, this runs before the handlers of the elements inside
      // the page, so one that stops the event or removes the clicked element can't distort the
      // check.
      const click = (event: MouseEvent) =>
        card.current?.contains(event.target as Node) || onOutsideClick(event);
      addEventListener("click", click, { capture: true });
      return () => removeEventListener("click", click, { capture: true });
    }, [onOutsideClick]);

    const openTask = (selectedTaskId: string) => {
      store.tasks.setPendingTaskEditorState({ selectedTaskId });
      onRowClick?.();
    };
    const showAll = () => {
      // The timeline has no bars for tasks without an assignee or dates.
      store.taskManagement.setActiveTabKey("Grid");
      // The tab has to be set before this: on a new document id, the task page drops the grid's
      // filters only while the Grid view is active.
      store.tasks.setTasksFormQuery({ id: formId, title: formTitle });
      onRowClick?.();
    };
    return (
      <div ref={card} className="task-summary">
        <div className="task-summary-rows">
          {isLoading ? (
            <LoadingOverlay size="sm" hideBackdrop />
          ) : (
            tasks?.map((task) => (
              <TaskSummaryRow key={task.id} task={task} onClick={onRowClick && (() => openTask(task.id))} />
            ))
          )}
        </div>
        <footer hidden={!onRowClick}>
          <Button look="text" onClick={showAll}>
            {t("tasks.summaries-panel.view-in-task-manager-button-label")}
          </Button>
        </footer>
      </div>
    );
  },
);

const TaskSummaryRow = observer(({ task, onClick }: { task: TaskSummary; onClick?: () => void }) => {
  const status = selectTaskStatusById(store, task.taskEventStatusId);
  return (
    <button type="button" className="list-entry" disabled={!onClick} onClick={onClick}>
      <span className="list-entry-icon">{task.isCompleted && <Glyph code="circle-check" />}</span>
      <span className="ellipsis">{task.title}</span>
      {status && <StatusChip color={accentColorKey(status.color)} label={status.name} />}
    </button>
  );
});

/** The server knows nothing yet of a document that this device has made for a task. */
async function tasksOf(formId: string, taskId: string | undefined): Promise<TaskSummary[] | undefined> {
  const tasks = service("ITaskService");
  if (!taskId) return tasks.fetchTasksSummariesByFormId({ query: { formId } });
  try {
    const task = await tasks.fetchTaskById(taskId);
    return task && [task];
  } catch (error) {
    // A task that is gone becomes an empty list, which ends in onNoTasks. Other failures are
    // passed on, so that a failed request isn't taken for a document without tasks.
    if (error instanceof RequestError && error.status === 404) return [];
    throw error;
  }
}
