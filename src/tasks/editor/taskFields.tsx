/*
 * Binds the controls of the task editor to one TaskForm: the fields read their values from it and,
 * apart from the read-only type, write changes back to it. The choices come from the store and the
 * user directory; a current status, assignee or member missing from them is added, so that the
 * form still shows it. The dates go through methods of their own, since moving the start can move
 * the due date. Notes about other people's changes are drawn from what the form has kept of them.
 */
import { observer } from "mobx-react-lite";
import { useMemo } from "react";
import { SelectField } from "../../embedded/controls/SelectField";
import { UserSelect, UsersSelect } from "../../embedded/controls/UsersSelect";
import { formatUtcDate } from "../../embedded/dates";
import { assigneeOf, colleague, ownUsers } from "../../embedded/people";
import type { Profile } from "../../embedded/records/directory";
import { service } from "../../embedded/services";
import { selectTaskStatusById, selectTaskTypeById, selectTaskTypes } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { reveal } from "../../ui/reveal";
import { statusOptions } from "../controls/chips";
import { DateField, INVALID_DATE, MIN_TASK_DATE } from "../controls/DateField";
import { priorityOptions } from "../controls/priorities";
import { useAnswer } from "../controls/useAnswer";
import type { TaskForm } from "./TaskForm";
import { areDatesRequired } from "./taskValues";

interface TaskFieldProps {
  form: TaskForm;
}

/**
 * Serves both the priority field and the notes of OthersDecisions, which look up a label by its
 * value.
 */
const priorities = priorityOptions("value");

/** Only shows the type: it is chosen before the form. */
export const TaskTypeField = observer(({ form }: TaskFieldProps) => {
  const { t } = useTranslate();
  // The id may belong to a type that the store doesn't hold; the select then gets an empty value
  // instead of one without an option.
  const { value, error } = form.field("taskEventTypeId");
  return (
    <SelectField
      label={`${t("tasks.fields.task-type-info.label")}*`}
      readOnly
      options={selectTaskTypes(store).map(({ id, name }) => ({ value: id, label: name }))}
      value={selectTaskTypeById(store, value) ? value : ""}
      error={error}
    />
  );
});

/** Offers the statuses of the task's type in its order. A status that the type doesn't list stays until it is changed. */
export const TaskStatusField = observer(({ form }: TaskFieldProps) => {
  const { t } = useTranslate();
  // Copied first, because sort works in place and would reorder the type's own array in the store.
  // Ids without a status in the store are dropped by the flatMap.
  const listed = [...(selectTaskTypeById(store, form.values.taskEventTypeId)?.taskEventStatuses ?? [])]
    .sort((a, b) => a.index - b.index)
    .flatMap(({ taskEventStatusId }) => selectTaskStatusById(store, taskEventStatusId) ?? []);
  // Undefined when the store has no such status. The value given after the spread of form.field
  // then shows the field as empty, although the form still holds the id.
  const present = selectTaskStatusById(store, form.values.taskEventStatusId);
  // Compares objects, not ids, which works because both sides come from the same selector. The
  // option is added as hidden: it gives the current value a label without being offered.
  const unlisted = present && !listed.includes(present) ? [present] : [];
  return (
    <SelectField
      label={t("tasks.fields.status.label")}
      placeholder={t("tasks.fields.status.placeholder")}
      options={[
        ...statusOptions(listed),
        ...statusOptions(unlisted).map((option) => ({ ...option, hidden: true })),
      ]}
      {...form.field("taskEventStatusId")}
      value={present?.id ?? ""}
    />
  );
});

/**
 * An empty choice is ignored, since a task always has a priority: valuesOf fills in 2 where none
 * is stored.
 */
export const TaskPriorityField = observer(({ form }: TaskFieldProps) => {
  const { t } = useTranslate();
  return (
    <SelectField
      label={t("tasks.fields.priority.label")}
      placeholder={t("tasks.fields.priority.placeholder")}
      options={priorities}
      value={form.values.priority}
      onChange={(priority) => priority === "" || form.change({ priority })}
    />
  );
});

/** Offers users. A partner, whom the timeline assigns, or somebody unknown is shown until another choice. */
export const TaskAssigneeField = observer(({ form }: TaskFieldProps) => {
  const { t } = useTranslate();
  // The field shows one person, the user before the partner. A choice therefore writes both ids: a
  // partner left beside the chosen user would be saved along with them.
  const { assigneeUserId, assigneePartnerId } = form.values;
  const own = ownUsers();
  // Puts an assignee who isn't among the own users first, as the select would otherwise have no
  // entry for its value.
  const users = useMemo(() => {
    const assignee = assigneeOf({ assigneeUserId, assigneePartnerId });
    return assignee && !own.includes(assignee) ? [assignee, ...own] : own;
  }, [own, assigneeUserId, assigneePartnerId]);
  return (
    <UserSelect
      label={t("tasks.fields.task-assignee.label")}
      placeholder={t("tasks.fields.task-assignee.placeholder")}
      users={users}
      keyOf={userOrPartnerId}
      value={assigneeUserId || assigneePartnerId}
      onChange={(userId) => form.change({ assigneeUserId: userId, assigneePartnerId: "" })}
    />
  );
});

export const TaskMembersField = observer(({ form }: TaskFieldProps) => {
  const { t } = useTranslate();
  // Only the loading state is used here; the users themselves are read through ownUsers. Once
  // there are some, the field no longer shows that it is loading.
  const { isLoading } = useAnswer(() => service("ITenantUserService").loadUserProfiles(true), []);
  const { memberIds } = form.values;
  const own = ownUsers();
  // Keeps members who aren't among the own users in the list. The Set drops a member only if
  // colleague returns the same object that own contains.
  const users = useMemo(() => [...new Set([...own, ...memberIds.map(colleague)])], [own, memberIds]);
  return (
    <UsersSelect
      label={t("tasks.fields.task-members.label")}
      placeholder={t("tasks.fields.task-members.placeholder")}
      users={users}
      loading={isLoading && !own.length}
      {...form.field("memberIds")}
    />
  );
});

/** Each date bears on the other, so that a change of one shows the faults of both. */
export const TaskDateFields = observer(({ form }: TaskFieldProps) => {
  const { t } = useTranslate();
  const { startAt } = form.values;
  const mark = areDatesRequired() ? "*" : "";
  // The handlers stand after the spread of form.field and so replace its onChange. enterStart has
  // to run on focus, before the first change, because the form counts the moves of the due date
  // from the dates at that moment. A start that is empty or not yet readable can't limit the due
  // date, so the general minimum takes its place.
  return (
    <div className="form-line">
      <DateField
        label={t("tasks.fields.start-at.label") + mark}
        minDate={MIN_TASK_DATE}
        {...form.field("startAt")}
        onFocus={() => form.enterStart()}
        onChange={(day) => form.changeStart(day)}
      />
      <DateField
        label={t("tasks.fields.end-at.label") + mark}
        minDate={startAt && startAt !== INVALID_DATE ? startAt : MIN_TASK_DATE}
        {...form.field("endAt")}
        onChange={(day) => form.change({ endAt: day }, "startAt", "endAt")}
      />
    </div>
  );
});

/** What others have decided while the user was changing the same. */
export const OthersDecisions = observer(({ form }: TaskFieldProps) => {
  const { t } = useTranslate();
  // Each entry is either missing or a whole set of stored values, from which the note picks its
  // own field. Missing ones are filtered out below.
  const { title, status, priority, assignee, days } = form.others;
  const dayOf = (date: string) => formatUtcDate(date) || "…";
  // The dash stands in for undefined, such as a status that the store no longer has or a task
  // without an assignee.
  const changed = (field: "title" | "status" | "priority" | "task-assignee", value = "–") =>
    t("tasks.fields.changed-meanwhile", { field: t(`tasks.fields.${field}.label`), value });
  const notes = [
    title && changed("title", title.title),
    status && changed("status", selectTaskStatusById(store, status.taskEventStatusId)?.name),
    priority && changed("priority", priorities.find(({ value }) => value === priority.priority)?.label),
    assignee && changed("task-assignee", assigneeOf(assignee)?.name),
    days && t("tasks.fields.moved-meanwhile", { start: dayOf(days.startAt), end: dayOf(days.endAt) }),
  ].filter(Boolean);
  // With the text as its key, a note that says something new is a new element, so its ref runs and
  // brings it into view. An unchanged note doesn't scroll the form again.
  return notes.map((note) => (
    <p key={note} ref={bringIntoView} role="status" className="form-note">
      {note}
    </p>
  ));
});

/**
 * The key has to match the value given to UserSelect: a profile without a userId is a partner and
 * goes by its tenantId.
 */
function userOrPartnerId({ userId, tenantId }: Profile): string {
  return userId ?? tenantId;
}

/**
 * Defined outside the component so that it stays the same function; React would call a new one
 * after each render and scroll every time. It gets null when the note is removed.
 */
function bringIntoView(note: HTMLElement | null): void {
  if (note) reveal(note, { block: "nearest" });
}
