/*
 * Connects the tasks in the store with a data grid. The model reads its rows from the store, and
 * turns each change of its filters into a `TaskQuery` that it hands to its owner, along with the
 * selection callbacks that the owner supplies. The component only draws a model that it is given,
 * so the two have separate lifetimes.
 */
import { observer } from "mobx-react-lite";
import { AppDataGrid } from "../../embedded/grid/AppDataGrid";
import { type FilterItem, hasValue } from "../../embedded/grid/DataColumn";
import { DataGridModel } from "../../embedded/grid/DataGridModel";
import type { Task, TaskQuery } from "../../embedded/records/Task";
import {
  selectProfilesByMemberKey,
  selectTasksForDisplay,
  selectTasksLoadState,
} from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { taskColumns } from "./taskColumns";

const comparisons: Readonly<Record<string, string>> = { is: "eq", after: "gte", before: "lte" };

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
    // A function, not an array, so that each read takes the tasks that the store holds at that
    // moment.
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

/** The query that the filters of the task grid stand for. Each column has one filter at most. */
function filterModelToTaskQuery(filters: readonly FilterItem[]): TaskQuery {
  // No filters give `{}`. Conditions with equal keys overwrite each other and the last one wins,
  // so they are not combined.
  return Object.assign({}, ...filters.map(conditionOf));
}

function conditionOf({ field, operator, value }: FilterItem): TaskQuery {
  // A filter that has been added but not filled in must not narrow the list.
  if (!hasValue(value)) return {};
  // "high" becomes ["high"], and a list stays as it is.
  const values = [value].flat();
  switch (field) {
    case "taskTypeInfo":
      return { taskEventTypeId: values };
    case "assignee":
      return withUsers("assigneeId", values);
    case "taskMembers":
      return withUsers("memberId", values);
    case "startAt":
    case "endAt":
      // `startAt`, "after" and "2024-05-03" give `{ "startAt.gte": "2024-05-03" }`.
      return { [`${field}.${comparisons[operator]}`]: value };
    default:
      return { [field]: values };
  }
}

/** People who are unknown by now add no condition. */
function withUsers(key: "assigneeId" | "memberId", memberKeys: readonly string[]): TaskQuery {
  const profiles = selectProfilesByMemberKey(store);
  // The empty array makes `flatMap` drop a key without a profile or user id: one known and one
  // unknown key give one id.
  const userIds = memberKeys.flatMap((memberKey) => profiles[memberKey]?.userId ?? []);
  return userIds.length ? { [key]: userIds } : {};
}
