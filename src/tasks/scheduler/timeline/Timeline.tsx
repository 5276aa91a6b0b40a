/*
 * Renders the model's lines and turns pointer input into calls on the model and its source.
 * Scrolling and resizing go into the model, which decides which days, bars and row heights there
 * are; the virtualizer then picks the lines near the view. A press on a bar starts a carry with a
 * `BarDrag`, the drop hook puts its landing place into `timeline.preview`, and the row and the
 * tooltip draw that. A bar itself moves only when the source's `bars` change.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { computed } from "mobx";
import { observer } from "mobx-react-lite";
import { type CSSProperties, type MouseEvent, type PointerEvent, useCallback, useMemo, useRef } from "react";
import { createPortal } from "react-dom";
import { DirectionIcon } from "../../../embedded/controls/DirectionIcon";
import { classNames } from "../../../ui/classNames";
import { carry } from "../../../ui/gestures/carry";
import { BarDrag, type Grip } from "./BarDrag";
import { DayColumns, TimeAxis } from "./TimeAxis";
import {
  BAR_HEIGHT,
  BAR_MARGIN,
  type Bar,
  DAY_WIDTH,
  type Line,
  type Resource,
  type TimelineModel,
} from "./TimelineModel";
import "./timeline.css";
import { spotAt, useAxisScrolling, useBarDrops, useSteadyRows } from "./useTimelineScroller";

interface TimelineProps<R extends Resource> {
  timeline: TimelineModel<R>;
}

/** Draws a timeline: only the rows and the weeks near the view. Its heading stands above the names. */
export const Timeline = observer(function Timeline<R extends Resource>(
  props: TimelineProps<R> & { label: string; heading: string; nameWidth: number },
) {
  const { timeline, label, heading, nameWidth } = props;
  const { lines } = timeline;
  const scroller = useRef<HTMLElement>(null);
  // Rows aren't measured: their heights come from the lines, so what `TimelineLine` draws must fit
  // the height that the model has worked out.
  const rows = useVirtualizer({
    count: lines.length,
    overscan: 3,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => lines[index].height,
    // New lines bring a new function, and with it their heights are read again.
    getItemKey: useCallback((index: number) => lines[index].key, [lines]),
  });
  useAxisScrolling(timeline, scroller);
  useSteadyRows(timeline, scroller);
  useBarDrops(timeline, scroller);
  // The axis width counts all days of the axis, not just the drawn ones: 364 days make 364 * 56 =
  // 20384 pixels.
  const sizes = {
    "--name-width": `${nameWidth}px`,
    "--day-width": `${DAY_WIDTH}px`,
    "--axis-width": `${timeline.dayCount * DAY_WIDTH}px`,
  } as CSSProperties;
  return (
    <section ref={scroller} className="timeline" aria-label={label} style={sizes}>
      <div className="timeline-head">
        <div className="timeline-name">{heading}</div>
        <TimeAxis timeline={timeline} />
      </div>
      <div className="timeline-body" style={{ height: rows.getTotalSize() }}>
        <DayColumns timeline={timeline} />
        {rows.getVirtualItems().map(({ index, key, start }) => (
          <div key={key} className="timeline-line" style={{ top: start, height: lines[index].height }}>
            <TimelineLine timeline={timeline} line={lines[index]} />
          </div>
        ))}
      </div>
      <BarTooltip timeline={timeline} />
    </section>
  );
});

/**
 * Closing a group takes its resources out of `lines`, so the virtualizer counts fewer lines;
 * nothing is hidden here.
 */
const TimelineLine = observer(function TimelineLine<R extends Resource>(
  props: TimelineProps<R> & { line: Line<R> },
) {
  const { timeline, line } = props;
  if (line.kind === "resource")
    return <ResourceRow timeline={timeline} resource={line.resource} lanes={line.lanes} />;
  return (
    <button
      type="button"
      className="timeline-group"
      aria-expanded={line.isOpen}
      onClick={() => timeline.toggleGroup(line.group)}
    >
      <span>
        {line.group.name} <small>{line.group.resources.length}</small>
        <DirectionIcon direction={line.isOpen ? "up" : "down"} />
      </span>
    </button>
  );
});

const ResourceRow = observer(function ResourceRow<R extends Resource>(
  props: TimelineProps<R> & { resource: R; lanes: readonly (readonly Bar[])[] },
) {
  const { timeline, resource, lanes } = props;
  const { source } = timeline;
  // Drawn anew only for another source or resource object, not whenever a bar or the preview
  // changes.
  const name = useMemo(() => source.drawResource(resource), [source, resource]);
  // Each move of a dragged bar replaces `timeline.preview`. The computed value stays undefined for
  // the rows that the bar wouldn't land in, so only the rows concerned are rendered again.
  const preview = useMemo(
    () =>
      computed(() => (timeline.preview?.bar.resourceId === resource.id ? timeline.preview.bar : undefined)),
    [timeline, resource],
  ).get();
  // Double clicks on bars bubble up to the track, too, hence the check of the target. The day
  // comes with a fraction and is rounded down: a click at 12.9 still means day 12.
  const create = (event: MouseEvent) => {
    if (event.target === event.currentTarget)
      source.onEmptyDoubleClick(resource, Math.floor(dayAt(timeline, event)));
  };
  // The preview keeps the lane that its bar has in this row. A bar from another row or from
  // outside isn't found, which gives -1, and `Math.max` below puts it into the top lane.
  const laneOfPreview = preview ? lanes.findIndex((bars) => bars.some(({ id }) => id === preview.id)) : 0;
  return (
    <>
      <div className="timeline-name">
        <div>{name}</div>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for pointers; the page's button creates, too */}
      <div className="timeline-track" data-resource={resource.id} onDoubleClick={create}>
        {lanes.flatMap((bars, lane) =>
          bars.map((bar) => (
            <BarButton
              key={bar.id}
              timeline={timeline}
              bar={bar}
              lane={lane}
              isAtEdge={timeline.isAtEdge(bar)}
            />
          )),
        )}
        {preview && (
          <div
            className="timeline-bar preview"
            style={placeOf(timeline, preview, Math.max(0, laneOfPreview))}
          >
            <span>{preview.name}</span>
          </div>
        )}
      </div>
    </>
  );
});

const BarButton = observer(function BarButton<R extends Resource>(
  props: TimelineProps<R> & { bar: Bar; lane: number; isAtEdge: boolean },
) {
  const { timeline, bar, lane, isAtEdge } = props;
  // Only the main button drags. The load is made before `carry` is called, because `dayAt` needs
  // `currentTarget`, which React sets only while the event is handled.
  const take = (press: PointerEvent) => {
    if (press.button !== 0 || bar.readOnly) return;
    // Only the two `<i>` ends have a `data-grip`. A press on the name or on the button itself
    // finds none and moves the whole bar.
    const grip = ((press.target as HTMLElement).dataset.grip ?? "whole") as Grip;
    // The day under the pointer is passed on, with its fraction, as the point from which the
    // movement counts: a bar taken at 11.5 and carried to 13.1 has moved by 1.6 days.
    const load = BarDrag.of(bar, grip, dayAt(timeline, press));
    carry(press.nativeEvent, () => ({ load, text: "" }));
  };
  return (
    <button
      type="button"
      className={classNames(
        "timeline-bar",
        isAtEdge && "at-edge",
        bar.id === timeline.source.selectedId() && "selected",
      )}
      style={placeOf(timeline, bar, lane)}
      disabled={bar.readOnly}
      onPointerDown={take}
      onClick={() => timeline.source.onBarClick(bar)}
    >
      <i data-grip="start" />
      <span>{bar.name}</span>
      <i data-grip="end" />
    </button>
  );
});

const BarTooltip = observer(function BarTooltip<R extends Resource>({ timeline }: TimelineProps<R>) {
  // Carried to where the bar can't land, it has no preview, and the tooltip goes as well.
  if (!timeline.preview) return null;
  const { bar, clientX, clientY } = timeline.preview;
  return createPortal(
    <div role="tooltip" className="timeline-tooltip" style={{ left: clientX, top: clientY - BAR_HEIGHT }}>
      {timeline.source.drawTooltip(bar)}
    </div>,
    document.body,
  );
});

/** Cut off at the ends of the axis, which a bar must not make longer. */
function placeOf<R extends Resource>(
  timeline: TimelineModel<R>,
  { start, end }: Bar,
  lane: number,
): CSSProperties {
  // With `firstDay` 100, a bar from 98 to 103 is cut to 100 to 103, that is 0 to 168 pixels. It
  // gets left 1 and width 165, which leaves one pixel free before it and two after it. In lane 1
  // its top is 6 + 40 = 46, in step with the row heights of the model.
  const { firstDay, dayCount } = timeline;
  const left = timeline.offsetOf(Math.max(start, firstDay));
  const right = timeline.offsetOf(Math.min(end, firstDay + dayCount));
  return {
    left: left + 1,
    width: right - left - 3,
    top: BAR_MARGIN + lane * (BAR_HEIGHT + BAR_MARGIN),
    height: BAR_HEIGHT,
  };
}

/**
 * Gives the day with its fraction. The element that handles the event must lie within a
 * `.timeline`, or else `spotAt` throws. Drops are measured by the same function, so taking and
 * landing agree.
 */
function dayAt(timeline: { firstDay: number }, event: MouseEvent): number {
  return spotAt(timeline, event.currentTarget.closest(".timeline"), event).day;
}
