/*
 * Provides the controls in which the value of a column filter is entered. Each one takes the value
 * in the grid's general form, converts it to the single text or the list that its field works
 * with, and passes the remaining props through. Those that offer types, statuses or people are
 * observers, so they are drawn again when these change.
 */
import { observer } from "mobx-react-lite";
import { useMemo } from "react";
import { MultiSelectField, SelectField } from "../../embedded/controls/SelectField";
import { UsersSelect } from "../../embedded/controls/UsersSelect";
import { type FilterInputProps, listOf, textOf } from "../../embedded/grid/DataColumn";
import { ownUsers } from "../../embedded/people";
import { memberKey } from "../../embedded/records/directory";
import { selectTaskStatuses, selectTaskTypes } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { statusOptions } from "../controls/chips";
import { DateField, INVALID_DATE } from "../controls/DateField";
import { priorityOptions } from "../controls/priorities";

/**
 * Computed once when the module loads, so each render passes the same array.
 */
const priorityNames = priorityOptions("label");

/**
 * The value is the id of a type, while the user sees its name. `rest` is spread last, so a prop
 * that the grid gives wins over one that is set here.
 */
export const TaskTypeFilterInput = observer(({ value, ...rest }: FilterInputProps) => {
  const { t } = useTranslate();
  return (
    <SelectField
      placeholder={t("tasks.fields.task-type-info.placeholder")}
      noOptionsText={t("tasks.grid.filters.no-types")}
      options={selectTaskTypes(store).map(({ id, name }) => ({ value: id, label: name }))}
      value={textOf(value)}
      {...rest}
    />
  );
});

export const StatusFilterInput = observer(({ value, ...rest }: FilterInputProps) => {
  const { t } = useTranslate();
  return (
    <SelectField
      placeholder={t("tasks.fields.status.placeholder")}
      noOptionsText={t("tasks.grid.filters.no-statuses")}
      options={statusOptions(selectTaskStatuses(store))}
      value={textOf(value)}
      {...rest}
    />
  );
});

/** The value holds the names of the levels, not their numbers. */
export function PriorityFilterInput({ value, ...rest }: FilterInputProps) {
  const { t } = useTranslate();
  const placeholder = t("tasks.fields.priority.placeholder");
  return (
    <MultiSelectField placeholder={placeholder} options={priorityNames} value={listOf(value)} {...rest} />
  );
}

/** The value is a day as "YYYY-MM-DD". A text that is no day leaves it as it was. */
export function DateFilterInput({ value, onChange, ...rest }: FilterInputProps) {
  // An empty text and `INVALID_DATE` both stop here, so the filter keeps its last valid day while
  // somebody is typing. The cut removes a time of day: "2024-05-03T00:00:00Z" becomes
  // "2024-05-03".
  const take = (day: string) => day && day !== INVALID_DATE && onChange?.(day.slice(0, 10));
  return <DateField value={textOf(value)} onChange={take} {...rest} />;
}

/** The value is a member key. A second choice replaces the first. */
export const AssigneeFilterInput = observer(({ value, onChange, ...rest }: FilterInputProps) => {
  const { t } = useTranslate();
  // Memoized so that the array stays the same one until the value changes. `UsersSelect` works
  // with lists, so the handler below takes the last key: ["a", "b"] gives "b", and an empty list
  // gives undefined.
  const chosen = useMemo(() => (value ? [textOf(value)] : []), [value]);
  return (
    <UsersSelect
      placeholder={t("tasks.fields.task-assignee.placeholder")}
      users={ownUsers()}
      keyOf={memberKey}
      closesOnChoice
      hideTagDeleteButton
      value={chosen}
      onChange={(keys) => onChange?.(keys.at(-1))}
      {...rest}
    />
  );
});

/**
 * Unlike the assignee, this value stays a list of member keys, which are replaced by user ids only
 * when the query is built.
 */
export const MembersFilterInput = observer(({ value, ...rest }: FilterInputProps) => {
  const { t } = useTranslate();
  return (
    <UsersSelect
      placeholder={t("tasks.fields.task-members.placeholder")}
      users={ownUsers()}
      keyOf={memberKey}
      showsChosen
      maxTags={1}
      value={listOf(value)}
      {...rest}
    />
  );
});
