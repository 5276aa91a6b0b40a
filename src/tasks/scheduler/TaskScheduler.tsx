/*
 * Draws the scheduler view: a toolbar, the timeline and the drawer of unassigned tasks, which all
 * work on one shared SchedulerModel. The toolbar and the drawer call the model's methods, and as
 * observers the components draw again when the model's state changes. A page event brings in tasks
 * that were created without an assignee, so that the drawer opens and marks them.
 */
import { reaction } from "mobx";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { LoadingOverlay } from "../../embedded/controls/LoadingOverlay";
import { onPageEvent } from "../../embedded/EventName";
import { selectTasksLoadState } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { classNames } from "../../ui/classNames";
import { pageSize } from "../../ui/pageSize";
import { appTheme } from "../../ui/theme";
import { useWidth } from "../../ui/useWidth";
import { formatDay, weekNumberOf } from "./days";
import { SchedulerModel, type SchedulerPage } from "./SchedulerModel";
import "./scheduler.css";
import { Timeline } from "./timeline/Timeline";
import { UnassignedTasksDrawer } from "./UnassignedTasksDrawer";

/** Up to this width of the timeline, only avatars name its rows. */
const NARROW = 1181;
/** The toolbar names the week so many milliseconds after it has come into view. */
const LABEL_DELAY = 200;

/** The timeline of the task page, with the tasks that are still to be assigned beside it. */
export const TaskScheduler = observer(({ page }: { page: SchedulerPage }) => {
  const { t } = useTranslate();
  // Made once and kept for the life of the component, so a different page passed in later would
  // not reach the model.
  const [scheduler] = useState(() => new SchedulerModel(page));
  // State instead of a ref: setting it once the element exists causes another render, in which
  // useWidth gets the element to measure.
  const [area, setArea] = useState<HTMLElement | null>(null);
  const width = useWidth(area);
  // A width of 0 counts as wide. At 1181 pixels the name column takes 64 pixels, at 1182 it takes
  // 240.
  const isNarrow = width > 0 && width <= NARROW;
  // TaskPageModel sends this event after a save in the Scheduler view has created a task with
  // neither a user nor a partner. The effect returns what onPageEvent returns, as its cleanup.
  useEffect(
    () =>
      onPageEvent("showNewUnassignedTask", ({ createdTaskId }) => scheduler.showNewUnassigned(createdTaskId)),
    [scheduler],
  );
  return (
    <>
      <SchedulerToolbar scheduler={scheduler} />
      <div className="scheduler">
        <div ref={setArea} className={classNames("scheduler-timeline", isNarrow && "narrow")}>
          <Timeline
            timeline={scheduler.timeline}
            label={t("tasks.views.Scheduler")}
            heading={t("tasks.scheduler.name-column")}
            nameWidth={isNarrow ? 64 : 240}
          />
          {(scheduler.isSaving || selectTasksLoadState(store) === "loading") && <LoadingOverlay />}
        </div>
        <UnassignedTasksDrawer scheduler={scheduler} />
      </div>
    </>
  );
});

const SchedulerToolbar = observer(({ scheduler }: { scheduler: SchedulerModel }) => {
  const { t } = useTranslate();
  const { timeline, page } = scheduler;
  const [day, setDay] = useState(timeline.visibleStart);
  // The delay throttles: the first change starts the wait, and at its end the value of that moment
  // is taken, so days passed in between are never named.
  useEffect(() => reaction(() => timeline.visibleStart, setDay, { delay: LABEL_DELAY }), [timeline]);
  // With the task drawer open on a page narrower than the md breakpoint, the week buttons and
  // labels give way; the buttons for today and for the unassigned tasks stay.
  const hasRoom = !page.isDrawerOpen || pageSize.width >= appTheme.breakpoints.values.md;
  return (
    <div className="scheduler-toolbar">
      <Button glyph="calendar-day" onClick={() => scheduler.goToToday()}>
        {t("tasks.scheduler.goto-current-date-button.label")}
      </Button>
      {hasRoom && (
        <>
          <IconButton
            glyph="chevron-left"
            label={t("tasks.scheduler.previous-week")}
            onClick={() => scheduler.shift(-1)}
          />
          <IconButton
            glyph="chevron-right"
            label={t("tasks.scheduler.next-week")}
            onClick={() => scheduler.shift(1)}
          />
          <b>{formatDay(day, "MMMM YYYY")}</b>
          <span>{t("tasks.scheduler.week", { number: weekNumberOf(day) })}</span>
        </>
      )}
      <Button
        className="last"
        pressed={scheduler.isUnassignedOpen}
        onClick={() => scheduler.toggleUnassigned()}
      >
        {t("tasks.scheduler.unassigned-button.label")}
      </Button>
    </div>
  );
});
