import { observer } from "mobx-react-lite";
import { AppDataGrid } from "../../embedded/grid/AppDataGrid";
import { DataGridModel } from "../../embedded/grid/DataGridModel";
import type { Task, TaskQuery } from "../../embedded/records/Task";
import { selectTasksForDisplay, selectTasksLoadState } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { filterModelToTaskQuery } from "./filterModelToTaskQuery";
import { taskColumns } from "./taskColumns";

interface TaskGridOwner {
  selectedId(): string | undefined;
  onRowClick(task: Task): void;
  onDeselect(): void;
  onAfterFilterModelChange(query: TaskQuery): void;
}

/** The state of the task grid. It outlasts a visit to the timeline. */
export function createTaskGrid({
  onAfterFilterModelChange,
  ...selection
}: TaskGridOwner): DataGridModel<Task> {
  return new DataGridModel({
    columns: taskColumns(),
    rows: () => selectTasksForDisplay(store),
    getRowId: ({ id }) => id,
    rowHeight: 52,
    onFiltersChange: (filters) => onAfterFilterModelChange(filterModelToTaskQuery(filters)),
    ...selection,
  });
}

export const TaskGrid = observer(({ grid }: { grid: DataGridModel<Task> }) => {
  const { t } = useTranslate();
  return <AppDataGrid grid={grid} label={t("tasks.title.plural")} loadState={selectTasksLoadState(store)} />;
});
