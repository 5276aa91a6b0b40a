/*
 * Reads the store for its users, so that they needn't know how a slice lays out its state. Most
 * selectors pass on what a slice holds or has computed, and so return the same object until that
 * changes. Those that sort, or that join filters with categories, build a new result at each call:
 * compare these by content, not by identity.
 */
import { clock } from "../../base/dates/clock";
import { formatDisplayDateTime, toDisplayTask } from "../dates";
import type { Named } from "../records/directory";
import type { Task, TaskQuery } from "../records/Task";
import type { TaskStatus, TaskType } from "../records/taskSettings";
import type { EmbeddedUser } from "./CurrentUserSlice";
import { byId } from "./dictionaries";
import type { LoadState } from "./Slice";
import type { Store } from "./store";

export function selectCurrentUser({ currentUser }: Store): EmbeddedUser | undefined {
  return currentUser.state.user;
}

/** A signed-out user's record stays, with a session that has ended. */
export function selectIsSignedIn(state: Store): boolean {
  // A timeout of 0 becomes a date in 1970 and so counts as ended. A text that is no date gives
  // NaN, which is greater than nothing, so that user isn't signed in either.
  const timeout = selectCurrentUser(state)?.timeout;
  return timeout !== undefined && new Date(timeout).getTime() > clock.now();
}

/**
 * `||` rather than `??`, so that an empty locale falls back to "en", too.
 */
export const selectLocale = (state: Store) => selectCurrentUser(state)?.locale || "en";

export const selectTasks = ({ tasks }: Store) => tasks.list;
export const selectTasksForDisplay = ({ tasks }: Store) => tasks.forDisplay;
/** As stored: their ends are those of the timeline's bars. */
export const selectAssignedTasks = ({ tasks }: Store) => tasks.assigned;
/** As shown, the newest first. */
export const selectUnassignedTasks = ({ tasks }: Store) => tasks.unassigned;
export const selectIsTasksCollectionLoaded = ({ tasks }: Store) => tasks.state.isTasksCollectionLoaded;
export const selectTasksQuery = ({ tasks }: Store) => tasks.state.tasksQuery;
export const selectTasksFormQuery = ({ tasks }: Store) => tasks.state.tasksFormQuery;
export const selectPendingTaskEditorState = ({ tasks }: Store) => tasks.state.pendingTaskEditorState;
export const selectActiveTabKey = ({ taskManagement }: Store) => taskManagement.state.activeTabKey;

/**
 * The loaded flag goes first: while it is set, a failed reload still answers "loaded". Before the
 * first load has begun, the answer is "loading".
 */
export function selectTasksLoadState(state: Store): LoadState {
  if (selectIsTasksCollectionLoaded(state)) return "loaded";
  return state.tasks.hasFailed ? "failed" : "loading";
}

export function selectTaskById({ tasks }: Store, id: string): Task | undefined {
  // Undefined for an unknown id, though the type of the dictionary doesn't say so.
  return tasks.byId[id];
}

export function selectTaskForDisplayById(state: Store, id: string): Task | undefined {
  const task = selectTaskById(state, id);
  // Converts just this one task, instead of reading the converted list.
  return task && toDisplayTask(task);
}

/** What every load of the task page asks for: its query, or while that is empty the tasks of its document. */
export function selectTasksLoadQuery(state: Store): TaskQuery {
  const query = selectTasksQuery(state);
  const { id } = selectTasksFormQuery(state);
  // With an empty query and the document "7", this asks for { formId: ["7"] }. Any key in the
  // query, even one whose value is undefined, makes it count as filled, and the document is then
  // ignored.
  return id && !Object.keys(query).length ? { formId: [id] } : query;
}

export const selectTaskTypes = ({ taskTypes }: Store) => taskTypes.list;
export const selectTaskStatuses = ({ taskStatuses }: Store) => taskStatuses.list;

export function selectTaskTypeById({ taskTypes }: Store, id = ""): TaskType | undefined {
  return taskTypes.state.taskTypes[id];
}

export function selectTaskStatusById({ taskStatuses }: Store, id = ""): TaskStatus | undefined {
  return taskStatuses.state.taskStatuses[id];
}

export const selectProfiles = ({ tenantUsers }: Store) => tenantUsers.list;
/**
 * The keys are made by `memberKey`; look profiles up with keys from the same function.
 */
export const selectProfilesByMemberKey = ({ tenantUsers }: Store) => tenantUsers.state.profilesDict;
export const selectTemplates = ({ templates }: Store) => templates.list;
/** @public */
export const selectTagsByName = ({ tags }: Store) => byName(Object.values(tags.state.tags));
/** @public */
export const selectFormGroupsByName = ({ formGroups }: Store) => byName(formGroups.list);
/** @public */
export const selectUserRolesByName = ({ userRoles }: Store) => byName(userRoles.list);
export const selectBusinessCategories = ({ businessCategories }: Store) => businessCategories.list;
const selectBusinessCategoriesById = (state: Store) => byId(selectBusinessCategories(state));

/** The saved filters with readable dates, each with its category. @public */
export function selectQuickFiltersForDisplay(state: Store) {
  // Built once ahead of the loop, so that the categories aren't searched again for each filter.
  const categories = selectBusinessCategoriesById(state);
  // The id is taken out of the setting and the category itself put in its place. That is undefined
  // while the categories aren't loaded, or if none has this id.
  return state.quickFilters.list.map(({ businessCategoryId = "", ...setting }) => ({
    ...setting,
    createdAt: formatDisplayDateTime(setting.createdAt),
    lastChange: formatDisplayDateTime(setting.lastChange),
    businessCategory: categories[businessCategoryId],
  }));
}

/**
 * Sorts a copy, because `sort` works in place and would reorder the array that the slice holds.
 */
function byName<T extends Named>(records: readonly T[]): T[] {
  return [...records].sort((a, b) => (a.name ?? "").localeCompare(b.name ?? ""));
}
