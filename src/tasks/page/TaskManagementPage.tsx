/*
 * Draws the task manager around one `TaskPageModel`, which is created with the page and handed
 * down to its parts. The parts read the model and the store as observers, and send what the user
 * does back to the model or to a service. Effects tie the model to the page's life: it starts on
 * mount, lends its question about leaving to the surrounding tabs, and keeps itself current while
 * its tab is active.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { AppIconButton } from "../../embedded/controls/AppIconButton";
import { LoadFailure } from "../../embedded/controls/LoadFailure";
import { service } from "../../embedded/services";
import { selectTasks, selectTasksFormQuery, selectTasksLoadState } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { SearchField } from "../../ui/fields/SearchField";
import { Glyph } from "../../ui/Glyph";
import { Drawer } from "../../ui/layouts/Drawer";
import { pageSize } from "../../ui/pageSize";
import { appTheme } from "../../ui/theme";
import { useAnswer } from "../controls/useAnswer";
import { TaskEditor } from "../editor/TaskEditor";
import { TaskEditorContext, type TaskFormActions } from "../editor/TaskEditorContext";
import { TaskGrid } from "../grid/TaskGrid";
import { TaskScheduler } from "../scheduler/TaskScheduler";
import "./page.css";
import { TaskPageModel } from "./TaskPageModel";

/**
 * The members inherited from `TaskFormActions` are not used by the page itself. They travel to the
 * editor through its context.
 */
export interface TaskManagementPageProps extends TaskFormActions {
  /** Takes the question that is asked before another tab is shown. */
  setBeforeTabChange(mayLeave: () => Promise<boolean>): void;
  onAfterTaskDelete(taskId: string): void;
  /** The page's tab is the one that is shown. */
  isActive: boolean;
}

/** How long typing must pause before the server is asked, in milliseconds. */
const SEARCH_DELAY = 750;

interface PageProps {
  page: TaskPageModel;
}

/**
 * The keys are the view names that the header iterates over, so a further view needs an icon here
 * too.
 */
const viewIcons = { Grid: "table", Scheduler: "chart-gantt" } as const;

/** All tasks, in a grid or on a timeline, and one of them in a drawer beside. */
export const TaskManagementPage = observer((props: TaskManagementPageProps) => {
  const { setBeforeTabChange, onAfterTaskDelete, isActive, ...formActions } = props;
  // The state initializer counts only at the first render. The model therefore keeps the
  // `onAfterTaskDelete` of that render, even if the prop changes later.
  const [page] = useState(() => new TaskPageModel(onAfterTaskDelete));
  // `start` returns the function that stops the model, and React calls it on unmount.
  useEffect(() => page.start(), [page]);
  // The method is handed over detached from the page, so it has to work without being called on
  // it.
  useEffect(() => setBeforeTabChange(page.mayLeave), [page, setBeforeTabChange]);
  // `keepCurrent` returns its own stop function as well. When the tab is hidden the effect is
  // cleaned up, and nothing is started until it is shown again.
  useEffect(() => (isActive ? page.keepCurrent() : undefined), [page, isActive]);
  return (
    <div className="task-page">
      <div className="embedded-page">
        <TaskPageHeader page={page} />
        <TaskFormFilterBanner />
        {selectTasksLoadState(store) === "failed" && <LoadFailure onRetry={() => page.loadIfMissing()} />}
        {page.view === "Grid" ? <TaskGrid grid={page.grid} /> : <TaskScheduler page={page} />}
      </div>
      <TaskEditorContext value={formActions}>
        <TaskEditorDrawer page={page} />
      </TaskEditorContext>
    </div>
  );
});

/**
 * The pressed button follows `page.view`, not the click. A click only asks the service for the
 * other view, and the header changes once the model reports it. The search field likewise shows
 * the text that the model holds for the present view.
 */
const TaskPageHeader = observer(({ page }: PageProps) => {
  const { t } = useTranslate();
  return (
    <header className="page-header">
      <h2>{t("tasks.page-header")}</h2>
      <SearchField
        hint={t("tasks.search-field.placeholder")}
        value={page.search}
        checkChangeBuffer={SEARCH_DELAY}
        onSearch={(text) => page.setSearch(text)}
      />
      <div className="page-header-actions">
        <Button look="primary" glyph="plus" onClick={() => page.createTask()}>
          {t("tasks.create-button.label")}
        </Button>
        {(["Grid", "Scheduler"] as const).map((view) => (
          <AppIconButton
            key={view}
            color="secondary"
            aria-label={t(`tasks.views.${view}`)}
            data-tip={t(`tasks.views.${view}`)}
            aria-pressed={view === page.view}
            selected={view === page.view}
            onClick={() => service("ITaskManagementService").setActiveTabKey(view)}
          >
            <Glyph code={viewIcons[view]} />
          </AppIconButton>
        ))}
      </div>
    </header>
  );
});

/** Names the document that the list is narrowed to, and counts its tasks. */
const TaskFormFilterBanner = observer(() => {
  const { id: formId, title } = selectTasksFormQuery(store);
  // The count covers all tasks of the document, whereas the list may be narrowed further by search
  // and filters. The task list is among the dependencies so that the count is asked for again when
  // tasks change. Without a document no request is sent.
  const { answer: summaries } = useAnswer(
    async () =>
      formId ? service("ITaskService").fetchTasksSummariesByFormId({ query: { formId } }) : undefined,
    [formId, selectTasks(store)],
  );
  // This has to stay below `useAnswer`, because hooks must run in the same order at each render.
  if (!formId) return null;
  return (
    <div className="task-banner">
      <Glyph code="file-lines" outlined />
      <span className="ellipsis">{title || formId}</span>
      {summaries && <span className="chip">{summaries.length}</span>}
    </div>
  );
});

const TaskEditorDrawer = observer(({ page }: PageProps) => {
  const { t } = useTranslate();
  const { editor, isDrawerOpen } = page;
  const [isEnlarged, setIsEnlarged] = useState(false);
  // The breakpoint itself counts as wide enough.
  const hasRoom = pageSize.width >= appTheme.breakpoints.values.lg;
  // Setting state during rendering makes React render this component again at once, before its
  // children. The check of `isEnlarged` ends that after one round. The drawer stays at its normal
  // width when the page grows again, until the button is pressed.
  if (isEnlarged && !hasRoom) setIsEnlarged(false);
  const enlarge = hasRoom && (
    <IconButton
      glyph={isEnlarged ? "compress" : "expand"}
      label={t("tasks.editor.enlarge-button-label")}
      pressed={isEnlarged}
      onClick={() => setIsEnlarged(!isEnlarged)}
    />
  );
  // The key gives each form a fresh `TaskEditor`, so that local state of one task does not leak
  // into the next. Escape goes through `askToClose` instead of closing directly, which leaves room
  // for the question about unsaved changes.
  return (
    <Drawer
      open={isDrawerOpen}
      width={isEnlarged ? 640 : 420}
      label={t("tasks.title.singular")}
      onEscape={() => editor?.askToClose()}
    >
      {editor && <TaskEditor key={editor.form.key} editor={editor} additionalHeaderButtons={enlarge} />}
    </Drawer>
  );
});
