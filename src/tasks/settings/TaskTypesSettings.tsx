/*
 * Lists the task types and swaps the list for an editor while one of them is being edited. One
 * kind object supplies the service calls to both: the list is built with it, and the editor gets
 * it along with the form. The editor's tabs share a single TaskTypeForm, so edits on one tab are
 * still there after a look at the other, and typeToSave turns the form into a record. Saving has
 * to wait for the statuses, which is why the loading state is passed down to the editor.
 */
import { observer } from "mobx-react-lite";
import { useMemo, useState } from "react";
import { AutocompleteField } from "../../embedded/controls/AutocompleteField";
import type { FieldProps } from "../../embedded/controls/ControlledField";
import { TextField } from "../../embedded/controls/TextField";
import type { TaskType } from "../../embedded/records/taskSettings";
import { service } from "../../embedded/services";
import { selectTaskTypes, selectTemplates } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Tabs } from "../../ui/layouts/Tabs";
import { TaskTypeIconPicker } from "../controls/TaskTypeIconPicker";
import { type EditorProps, SettingEditor } from "./SettingEditor";
import type { SettingKind } from "./SettingKind";
import { SettingsGrid, useSettingsList } from "./SettingsGrid";
import { SettingsList } from "./SettingsList";
import { TaskTypeForm, typeToSave } from "./TaskTypeForm";
import { TaskTypeStatusesTab } from "./TaskTypeStatusesTab";
import { taskTypeColumns } from "./taskTypeColumns";

const kind: SettingKind<TaskType> = {
  texts: "task-types",
  // One after the other, so that no type names a status that is newer than the list of statuses.
  load: async () => {
    // Each await matters: the statuses are requested after the types have arrived. Should loading
    // the types fail, the statuses aren't requested, and the failure reaches the caller of load.
    await service("ITaskTypeService").loadTaskTypes(true);
    await service("ITaskStatusService").loadTaskStatuses(true);
  },
  create: (type, key) => service("ITaskTypeService").createTaskType(type, key),
  update: (type, before) => service("ITaskTypeService").updateTaskType(type, before),
  remove: (type) => service("ITaskTypeService").removeTaskType(type),
};

/** The kinds of tasks. Their statuses are loaded with them: saving a type drops those that the store lacks. */
export const TaskTypesSettings = observer(() => {
  const { t } = useTranslate();
  const list = useSettingsList(
    () =>
      new SettingsList({
        kind,
        // Selects from the store at each call, so types that are added or removed later are found
        // without building a new list.
        records: () => selectTaskTypes(store),
        columns: taskTypeColumns(),
        rowHeight: "auto",
      }),
  );
  const { edited, loadState } = list;
  // While nothing is edited there is just the grid. The editor is mounted when a record is opened
  // and unmounted when it is closed, which also discards its form.
  if (!edited) return <SettingsGrid list={list} title={t("task-types.title.plural")} />;
  // Both conditions are needed: the list's own load has ended well, and the store really holds the
  // statuses. With the types there but the statuses missing, the result is false and the editor
  // waits.
  const hasStatuses = loadState === "loaded" && store.taskStatuses.state.isTaskStatusesCollectionLoaded;
  return <TaskTypeEditor {...edited} hasStatuses={hasStatuses} />;
});

/**
 * Takes hasStatuses out of the props and hands the rest on to SettingEditor unchanged, where it
 * arrives reversed as isWaiting.
 */
function TaskTypeEditor({ hasStatuses, ...props }: EditorProps<TaskType> & { hasStatuses: boolean }) {
  const { t } = useTranslate();
  // Made once per mount from the record. A later render with a newer record doesn't replace the
  // form, so what the user has typed isn't lost.
  const [form] = useState(() => new TaskTypeForm(props.record));
  const [tab, setTab] = useState("general");
  const tabs = "settings.task-settings.task-types.form.tabs";
  return (
    <SettingEditor kind={kind} form={form} toRecord={typeToSave} isWaiting={!hasStatuses} {...props}>
      <Tabs
        label={t("task-types.title.singular")}
        active={tab}
        onActivate={setTab}
        pages={[
          { id: "general", text: t(`${tabs}.general.name`), content: <GeneralTab form={form} /> },
          {
            id: "task-status",
            text: t(`${tabs}.task-status.name`),
            content: <TaskTypeStatusesTab form={form} />,
          },
        ]}
      />
    </SettingEditor>
  );
}

const GeneralTab = observer(({ form }: { form: TaskTypeForm }) => {
  const { t } = useTranslate();
  // Builds both texts of a field from its translation key: "name" gives
  // "task-types.fields.name.label" and "task-types.fields.name.placeholder". The keys differ from
  // the form's field names, as with "title-template" and titleTpl.
  const textsOf = (field: "icon" | "name" | "title-template" | "input-templates" | "output-templates") => ({
    label: t(`task-types.fields.${field}.label`),
    placeholder: t(`task-types.fields.${field}.placeholder`),
  });
  // For the name, the label with the star must come after the spread texts, or the plain label
  // would replace it.
  return (
    <div className="form-fields setting-fields">
      <div className="form-line">
        <TaskTypeIconPicker {...textsOf("icon")} {...form.field("icon")} />
        <TextField
          {...textsOf("name")}
          label={`${textsOf("name").label}*`}
          autoFocus
          {...form.field("name")}
        />
      </div>
      <TextField {...textsOf("title-template")} {...form.field("titleTpl")} />
      <TemplatesSelect {...textsOf("input-templates")} {...form.field("inputTemplateIds")} />
      <TemplatesSelect {...textsOf("output-templates")} {...form.field("outputTemplateIds")} />
    </div>
  );
});

/** Offers the device's templates. A chosen one that the device lacks stays, shown by its id. */
const TemplatesSelect = observer((props: FieldProps<readonly string[]>) => {
  const templates = selectTemplates(store);
  // Mapping makes a new array, so the sort leaves the store's selection untouched. It is done
  // again when the selected templates are another array than before.
  const options = useMemo(
    () =>
      templates
        .map(({ templateId = "", name }) => ({ value: templateId, label: name }))
        .sort((a, b) => a.label.localeCompare(b.label)),
    [templates],
  );
  return <AutocompleteField options={options} {...props} />;
});
