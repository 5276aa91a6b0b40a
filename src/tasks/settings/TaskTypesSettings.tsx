import { observer } from "mobx-react-lite";
import { service } from "../../embedded/services";
import { selectTaskTypes } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { SettingsGrid, useSettingsList } from "./SettingsGrid";
import { SettingsList } from "./SettingsList";
import { TaskTypeEditor, taskTypeKind } from "./TaskTypeEditor";
import { taskTypeColumns } from "./taskTypeColumns";

/** The kinds of tasks. Their statuses are loaded with them: saving a type drops those that the store lacks. */
export const TaskTypesSettings = observer(() => {
  const { t } = useTranslate();
  const list = useSettingsList(
    () =>
      new SettingsList({
        kind: taskTypeKind,
        records: () => selectTaskTypes(store),
        // One after the other, so that no type names a status that is newer than the list of statuses.
        load: async () => {
          await service("ITaskTypeService").loadTaskTypes(true);
          await service("ITaskStatusService").loadTaskStatuses(true);
        },
        columns: taskTypeColumns(),
        rowHeight: "auto",
      }),
  );
  const { edited, loadState } = list;
  if (!edited) return <SettingsGrid list={list} title={t("task-types.title.plural")} />;
  const hasStatuses = loadState === "loaded" && store.taskStatuses.state.isTaskStatusesCollectionLoaded;
  return <TaskTypeEditor {...edited} hasStatuses={hasStatuses} />;
});
