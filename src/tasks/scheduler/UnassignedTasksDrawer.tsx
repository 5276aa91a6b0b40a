/*
 * Lists the unassigned tasks in a grid inside a drawer, from which they are dragged onto the
 * timeline. The grid reads its rows, selection and highlight from the SchedulerModel, and a click
 * on a row goes back to it. Pressing a row's handle starts a drag with the stored task and its
 * planned length, from which BarDrag works out where the bar lands.
 */
import { observer } from "mobx-react-lite";
import { type PointerEvent, useState } from "react";
import { searchFor } from "../../base/text/searchFor";
import { AppDataGrid } from "../../embedded/grid/AppDataGrid";
import { type DataColumn, textOf } from "../../embedded/grid/DataColumn";
import { DataGridModel } from "../../embedded/grid/DataGridModel";
import type { Task } from "../../embedded/records/Task";
import { selectTaskById } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate, useTranslate } from "../../embedded/translations/useTranslate";
import { Glyph } from "../../ui/Glyph";
import { Drawer } from "../../ui/layouts/Drawer";
import { pageSize } from "../../ui/pageSize";
import { appTheme } from "../../ui/theme";
import { statusColumn, titleColumn } from "../grid/taskColumns";
import { type Day, dayOf } from "./days";
import type { SchedulerModel } from "./SchedulerModel";
import { carryToTimeline } from "./timeline/BarDrag";

/** The tasks that nobody is assigned to. Each is assigned by dragging it onto the timeline. */
export const UnassignedTasksDrawer = observer(({ scheduler }: { scheduler: SchedulerModel }) => {
  const { t } = useTranslate();
  // The grid model is built once. Its rows and selection are functions, so that it reads the
  // scheduler's present state instead of that of the first render.
  const [grid] = useState(
    () =>
      new DataGridModel<Task>({
        columns: columnsOf(scheduler),
        // Tasks whose save is running are left out here, so a dropped one leaves the list at once.
        // It is back after the save if it is still unassigned, as after a failure.
        rows: () => scheduler.unassigned,
        getRowId: ({ id }) => id,
        rowHeight: 68,
        selectedId: () => scheduler.page.selectedId,
        onRowClick: ({ id }) => scheduler.openTask(id),
      }),
  );
  const title = t("tasks.unassigned-tasks-drawer.title");
  const width = pageSize.width < appTheme.breakpoints.values.lg ? 260 : 420;
  return (
    <Drawer open={scheduler.isUnassignedOpen} width={width} label={title}>
      <div className="unassigned-tasks">
        <h3>{title}</h3>
        <p>{t("tasks.unassigned-tasks-drawer.helptext")}</p>
        <AppDataGrid grid={grid} label={title} hideFooter />
      </div>
    </Drawer>
  );
});

function columnsOf(scheduler: SchedulerModel): DataColumn<Task>[] {
  return [
    {
      field: "highlighted",
      width: 8,
      minWidth: 8,
      pinned: "left",
      render: ({ id }) => id === scheduler.highlightedId && <span className="new-task-dot" />,
    },
    { field: "draggable", width: 42, pinned: "left", render: dragHandle },
    {
      ...titleColumn(({ title }, value) => searchFor(textOf(value))(title)),
      minWidth: 219,
      render: ({ title, taskTypeInfo }) => (
        <span className="unassigned-title">
          <span className="ellipsis">{title}</span>
          <small className="ellipsis">{taskTypeInfo?.name}</small>
        </span>
      ),
    },
    statusColumn(({ taskEventStatusId }, value) => taskEventStatusId === value),
  ];
}

function dragHandle(task: Task) {
  const take = ({ nativeEvent, button }: PointerEvent) => {
    // The timeline has tasks as they are stored.
    const stored = selectTaskById(store, task.id) ?? task;
    // Only the main button drags. The stored task goes along because saveEvent builds the update
    // from it and hands it over as the former state, whereas the length is counted from the shown
    // dates.
    if (button === 0) carryToTimeline(nativeEvent, { task: stored, ...planned(task) });
  };
  return (
    <span
      className="drag-handle"
      data-tip={translate("tasks.unassigned-tasks-drawer.handle")}
      onPointerDown={take}
    >
      <Glyph code="grip-vertical" />
    </span>
  );
}

/** The days of a task in shown form. */
function planned({ startAt, endAt }: Task): { days: number; due?: Day } {
  if (!endAt) return { days: 1 };
  const due = dayOf(endAt);
  // Both days count: from day 10 to day 12 makes 3, and an end before the start still makes 1.
  // With an end alone, due holds the bar's end: dropped on day 8 with due 12, it covers days 8 to
  // 12; dropped on day 14, just that day.
  return startAt ? { days: Math.max(1, due - dayOf(startAt) + 1) } : { days: 1, due };
}
