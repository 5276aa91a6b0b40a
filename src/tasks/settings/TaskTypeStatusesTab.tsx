/*
 * Shows the statuses held by a TaskTypeForm as a grid in which they are chosen, switched,
 * reordered and removed in place. The form owns the data: the grid reads its rows from there, and
 * what the user does goes back through the form's methods, never into the grid or the store
 * directly. The store is read just to turn status ids into names. Nothing is saved here.
 */
import Switch from "@mui/material/Switch";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { SelectField } from "../../embedded/controls/SelectField";
import { AppDataGrid } from "../../embedded/grid/AppDataGrid";
import { actionsColumn } from "../../embedded/grid/actionsColumn";
import type { DataColumn } from "../../embedded/grid/DataColumn";
import { DataGridModel } from "../../embedded/grid/DataGridModel";
import { reorderColumn } from "../../embedded/grid/useTouchRowReorder";
import { selectTaskStatusById } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate, useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { statusOptions } from "../controls/chips";
import type { StatusEntry, TaskTypeForm } from "./TaskTypeForm";

/** The statuses of a type, in the order in which its tasks pass through them. */
export const TaskTypeStatusesTab = observer(({ form }: { form: TaskTypeForm }) => {
  const { t } = useTranslate();
  // The lazy initial state makes one model per mount, so whatever the model keeps survives
  // re-renders. The column titles are translated at that moment, too.
  const [grid] = useState(
    () =>
      new DataGridModel({
        columns: columnsOf(form),
        // A function, so that the model can ask for the form's present list instead of keeping the
        // array of the first render.
        rows: () => form.values.statuses,
        // Rows go by the entry's own key, not by its status id, which changes as soon as another
        // status is chosen.
        getRowId: ({ key }) => key,
      }),
  );
  // An entry whose status isn't in the store, such as one with nothing chosen yet, is called by
  // the placeholder.
  const labelOf = ({ taskEventStatusId }: StatusEntry) =>
    selectTaskStatusById(store, taskEventStatusId)?.name ?? t("task-types.fields.task-status.id.placeholder");
  return (
    <div className="type-statuses">
      <Button
        look="text"
        glyph="plus"
        disabled={!form.canAddStatus}
        onClick={() => grid.scrollTo(form.addStatus())}
      >
        {t("add-button.label", { name: t("task-statuses.title.singular") })}
      </Button>
      <AppDataGrid
        grid={grid}
        label={t("task-statuses.title.plural")}
        hideFooter
        emptyText={form.canAddStatus ? undefined : t("task-types.no-statuses")}
        rowReordering={{ labelOf, onRowOrderChange: (keys) => form.orderStatuses(keys) }}
      />
    </div>
  );
});

function columnsOf(form: TaskTypeForm): DataColumn<StatusEntry>[] {
  const status = translate("task-types.columns.task-status.id.title");
  const isEnd = translate("task-types.columns.task-status.is-completed.title");
  return [
    reorderColumn(),
    {
      field: "taskEventStatusId",
      headerName: status,
      minWidth: 180,
      flex: 1,
      // The choices depend on the entry, so each row asks the form for its own. An id that the
      // store lacks is shown as an empty choice, while the entry keeps that id until the user
      // picks another.
      render: (entry) => (
        <SelectField
          ariaLabel={status}
          placeholder={translate("task-types.fields.task-status.id.placeholder")}
          options={statusOptions(form.statusesFor(entry))}
          value={selectTaskStatusById(store, entry.taskEventStatusId)?.id ?? ""}
          onChange={(taskEventStatusId) => form.changeStatus(entry, { taskEventStatusId })}
        />
      ),
    },
    {
      field: "isCompleted",
      headerName: isEnd,
      width: 130,
      render: (entry) => (
        <Switch
          checked={entry.isCompleted}
          slotProps={{ input: { "aria-label": isEnd } }}
          onChange={(_, isCompleted) => form.changeStatus(entry, { isCompleted })}
        />
      ),
    },
    actionsColumn((entry) => form.removeStatus(entry)),
  ];
}
