/*
 * Describes the columns of the task types grid: two of text, one of status chips and two of
 * template chips. A type holds only ids, so the cells and filters look up names in the store while
 * they run, and follow what is loaded there. Columns of lists have the number of entries as their
 * value, draw chips, and bring their own "contains" filter next to the operators for empty and not
 * empty. The filter inputs at the end offer the choices that those filters compare with.
 */
import { observer } from "mobx-react-lite";
import { MultiSelectField } from "../../embedded/controls/SelectField";
import {
  type DataColumn,
  emptinessOperators,
  type FilterInputProps,
  listOf,
  textOperators,
} from "../../embedded/grid/DataColumn";
import type { TaskType } from "../../embedded/records/taskSettings";
import { selectTaskStatusById, selectTaskStatuses, selectTemplates } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate as t } from "../../embedded/translations/useTranslate";
import { ChipList, StatusChipList, statusOptions } from "../controls/chips";

const HEADERS = "settings.task-settings.task-types.columns";

/**
 * Titles are translated during this call, so a change of language needs new columns.
 */
export function taskTypeColumns(): DataColumn<TaskType>[] {
  return [
    textColumn("name", t(`${HEADERS}.type.title`)),
    textColumn("titleTpl", t(`${HEADERS}.title-template.title`)),
    statusesColumn(),
    templatesColumn("inputTemplateIds", t(`${HEADERS}.input-templates.title`)),
    templatesColumn("outputTemplateIds", t(`${HEADERS}.output-templates.title`)),
  ];
}

/** A template that this device lacks is called by its id. */
function templateName(templateId: string): string {
  return store.templates.state.templates[templateId]?.name ?? templateId;
}

function textColumn(field: "name" | "titleTpl", headerName: string): DataColumn<TaskType> {
  // The cell and its text operators share this function, so a filter tests the same text that the
  // cell has as its value.
  const value = (type: TaskType) => type[field];
  return { field, headerName, minWidth: 140, flex: 1, value, operators: textOperators(value) };
}

function statusesColumn(): DataColumn<TaskType> {
  const idsOf = (type: TaskType) => type.taskEventStatuses.map(({ taskEventStatusId }) => taskEventStatusId);
  // A status that the store lacks gives a chip with an empty label and no colour instead of
  // failing.
  const chipOf = (id: string) => {
    const { name = "", color } = selectTaskStatusById(store, id) ?? {};
    return { label: name, color };
  };
  return {
    field: "taskEventStatuses",
    headerName: t(`${HEADERS}.statuses.title`),
    minWidth: 180,
    flex: 1.5,
    // A count, not the names: a type with three statuses has the value 3.
    value: (type) => type.taskEventStatuses.length,
    // Before the statuses are loaded this gives false, which React draws as nothing. Otherwise
    // chips without names would appear first.
    render: (type) =>
      store.taskStatuses.state.isTaskStatusesCollectionLoaded && (
        <StatusChipList items={idsOf(type).map(chipOf)} />
      ),
    operators: [
      {
        name: "contains",
        Input: StatusesFilterInput,
        // One common id is enough: a type with statuses a and b passes when b and c are chosen. An
        // empty choice accepts no type.
        accepts: (type, chosen) => idsOf(type).some((id) => listOf(chosen).includes(id)),
      },
      ...emptinessOperators<TaskType>((type) => !type.taskEventStatuses.length),
    ],
  };
}

function templatesColumn(
  field: "inputTemplateIds" | "outputTemplateIds",
  headerName: string,
): DataColumn<TaskType> {
  const namesOf = (type: TaskType) => type[field].map(templateName);
  return {
    field,
    headerName,
    minWidth: 160,
    flex: 1.2,
    value: (type) => type[field].length,
    render: (type) => <ChipList labels={namesOf(type)} />,
    operators: [
      {
        name: "contains",
        Input: TemplatesFilterInput,
        // Compares names, not ids, regardless of case and also within a longer name. Templates
        // "Work Report" and "Invoice" become "work report invoice", so a chosen "Report" is found.
        // A template that the device lacks takes part with its id.
        accepts: (type, chosen) => {
          const names = namesOf(type).join(" ").toLowerCase();
          return listOf(chosen).some((name) => names.includes(name.toLowerCase()));
        },
      },
      ...emptinessOperators<TaskType>((type) => !type[field].length),
    ],
  };
}

const StatusesFilterInput = observer(({ value, ...rest }: FilterInputProps) => (
  <MultiSelectField
    {...rest}
    label={t(`${HEADERS}.statuses.title`)}
    placeholder={t("task-types.fields.status-names.placeholder")}
    options={statusOptions(selectTaskStatuses(store))}
    value={listOf(value)}
  />
));

const TemplatesFilterInput = observer(({ value, ...rest }: FilterInputProps) => {
  // The set merges templates of the same name into one option, which fits a filter that goes by
  // name and keeps the option values unique.
  const names = new Set(selectTemplates(store).map(({ name }) => name));
  return (
    <MultiSelectField
      {...rest}
      label={t("settings.task-settings.task-types.filters.templates")}
      options={[...names].map((name) => ({ value: name, label: name }))}
      value={listOf(value)}
    />
  );
});
