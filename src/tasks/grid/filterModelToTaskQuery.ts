import { type FilterItem, hasValue } from "../../embedded/grid/DataColumn";
import type { TaskQuery } from "../../embedded/records/Task";
import { selectProfilesByMemberKey } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";

const comparisons: Readonly<Record<string, string>> = { is: "eq", after: "gte", before: "lte" };

/** What the server is asked for the filters of the task grid, of which each column has one at most. */
export function filterModelToTaskQuery(filters: readonly FilterItem[]): TaskQuery {
  return Object.assign({}, ...filters.map(conditionOf));
}

function conditionOf({ field, operator, value }: FilterItem): TaskQuery {
  if (!hasValue(value)) return {};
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
      return { [`${field}.${comparisons[operator]}`]: value };
    default:
      return { [field]: values };
  }
}

/** People who are unknown by now add no condition. */
function withUsers(key: "assigneeId" | "memberId", memberKeys: readonly string[]): TaskQuery {
  const profiles = selectProfilesByMemberKey(store);
  const userIds = memberKeys.flatMap((memberKey) => profiles[memberKey]?.userId ?? []);
  return userIds.length ? { [key]: userIds } : {};
}
