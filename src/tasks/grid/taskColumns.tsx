/*
 * Describes what the task grid shows and how it can be filtered. A column pairs a plain value,
 * taken from the task, with an optional drawing of it and with the filter operators and their
 * inputs. The title and status columns have builders of their own, so that another grid can use
 * them with its own `accepts` test. Headers are translated when a column is built, not when it is
 * drawn.
 */
import { AvatarStack, UserAvatar } from "../../embedded/controls/UserAvatar";
import { formatUtcDate } from "../../embedded/dates";
import type { DataColumn, FilterOperator } from "../../embedded/grid/DataColumn";
import type { Task } from "../../embedded/records/Task";
import { selectTaskStatusById } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate as t } from "../../embedded/translations/useTranslate";
import { StatusChip } from "../controls/chips";
import { PriorityIcon } from "../controls/priorities";
import {
  AssigneeFilterInput,
  DateFilterInput,
  MembersFilterInput,
  PriorityFilterInput,
  StatusFilterInput,
  TaskTypeFilterInput,
} from "./filterInputs";

/** The columns of the task grid. The server filters by them. */
export function taskColumns(): DataColumn<Task>[] {
  // The field names are also what the query builder switches on. It renames "taskTypeInfo",
  // "assignee" and "taskMembers", adds a comparison to the two dates, and uses other names
  // unchanged as keys of the query. Renaming a field here therefore changes what the server is
  // asked.
  return [
    {
      field: "taskTypeInfo",
      headerName: t("tasks.fields.task-type-info.label"),
      width: 150,
      value: ({ taskTypeInfo }) => taskTypeInfo?.name,
      operators: [{ name: "is", Input: TaskTypeFilterInput }],
    },
    titleColumn(),
    statusColumn(),
    {
      field: "priority",
      headerName: t("tasks.fields.priority.label"),
      width: 150,
      leastWidth: 116,
      value: ({ priority }) => priority,
      // The test is for a number, not for truth, so a priority of 0 would still get its icon.
      render: ({ priority }) => typeof priority === "number" && <PriorityIcon priority={priority} />,
      operators: [{ name: "contains", Input: PriorityFilterInput }],
    },
    dateColumn("startAt", t("tasks.fields.start-at.label")),
    dateColumn("endAt", t("tasks.fields.end-at.label")),
    {
      field: "assignee",
      headerName: t("tasks.fields.task-assignee.label"),
      width: 150,
      leastWidth: 116,
      // Just the first letter: "Clara Nyberg" gives "C". A task without an assignee gives
      // undefined.
      value: ({ assignee }) => assignee?.name.charAt(0),
      // An assignee without a user id is drawn as a company.
      render: ({ assignee }) =>
        assignee && (
          <UserAvatar
            name={assignee.name}
            photoUrl={assignee.photoUrl}
            isCompany={!assignee.userId}
            tooltip
          />
        ),
      operators: [{ name: "equals", Input: AssigneeFilterInput }],
    },
    {
      field: "taskMembers",
      headerName: t("tasks.fields.task-members.label"),
      width: 200,
      leastWidth: 124,
      // The value is a count, so three members give 3. The list itself must exist, even if it is
      // empty.
      value: ({ taskMembers }) => taskMembers.length,
      render: ({ taskMembers }) => <AvatarStack avatars={taskMembers} />,
      operators: [{ name: "contains", Input: MembersFilterInput }],
    },
  ];
}

/** With `accepts`, the grid filters by itself. */
export function titleColumn(accepts?: FilterOperator<Task>["accepts"]): DataColumn<Task> {
  // Without `accepts`, a typed "seams" ends up in the query as `{ title: ["seams"] }`.
  return {
    field: "title",
    headerName: t("tasks.fields.title.label"),
    minWidth: 350,
    flex: 1,
    value: ({ title }) => title,
    operators: [{ name: "contains", accepts }],
  };
}

export function statusColumn(accepts?: FilterOperator<Task>["accepts"]): DataColumn<Task> {
  return {
    field: "taskEventStatusId",
    headerName: t("tasks.fields.status.label"),
    width: 150,
    leastWidth: 116,
    value: ({ taskEventStatusId }) => taskEventStatusId,
    // The task holds only the id, so name and color are looked up at each drawing. A status that
    // the store no longer has leaves the cell empty.
    render: ({ taskEventStatusId }) => {
      const status = selectTaskStatusById(store, taskEventStatusId);
      return status && <StatusChip color={status.color || "default"} label={status.name} />;
    },
    operators: [{ name: "is", Input: StatusFilterInput, accepts }],
  };
}

/**
 * The operator names below must have an entry in the `comparisons` of the query builder. One
 * without an entry would produce a key such as "startAt.undefined".
 */
function dateColumn(field: "startAt" | "endAt", headerName: string): DataColumn<Task> {
  return {
    field,
    headerName,
    width: 150,
    leastWidth: 116,
    // A missing or unreadable date parses to NaN, which `||` turns into undefined.
    // "2024-05-03T00:00:00Z" gives 1714694400000.
    value: (task) => Date.parse(task[field] ?? "") || undefined,
    render: (task) => formatUtcDate(task[field]),
    operators: (["is", "before", "after"] as const).map((name) => ({ name, Input: DateFilterInput })),
  };
}
