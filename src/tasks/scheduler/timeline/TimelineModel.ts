import { action, computed, observable, observableRef } from "mobx";
import type { ReactNode } from "react";
import { groupBy } from "../../../base/values/groupBy";
import type { Task } from "../../../embedded/records/Task";
import { type Day, sundayOf } from "../days";

export interface Resource {
  id: string;
  name: string;
}

export interface ResourceGroup<R extends Resource = Resource> {
  name: string;
  resources: readonly R[];
}

/** Whole days in a resource's row, from `start` up to the day before `end`. */
export interface Bar {
  id: string;
  resourceId: string;
  name: string;
  start: Day;
  end: Day;
  /** As it was when the bar was taken: what others have changed since is no change of who moves it. */
  task: Task;
  readOnly?: boolean;
}

/** All that a timeline knows of what it shows. Its data are read again whenever they change. */
export interface TimelineSource<R extends Resource = Resource> {
  groups(): readonly ResourceGroup<R>[];
  bars(): readonly Bar[];
  selectedId(): string | undefined;
  drawResource(resource: R): ReactNode;
  /** What is said of a bar while it is dragged. */
  drawTooltip(bar: Bar): ReactNode;
  onBarClick(bar: Bar): void;
  /** A bar was moved or stretched, or has come from outside. The timeline shows it there once `bars` says so. */
  onBarChange(bar: Bar): void;
  onEmptyDoubleClick(resource: R, day: Day): void;
}

export type Line<R extends Resource = Resource> = { key: string; height: number } & (
  | { kind: "group"; group: ResourceGroup<R>; isOpen: boolean }
  | { kind: "resource"; resource: R; lanes: readonly (readonly Bar[])[] }
);

// In pixels.
export const DAY_WIDTH = 56;
export const BAR_HEIGHT = 34;
export const BAR_MARGIN = 6;
const GROUP_HEIGHT = 36;

/** So many days are drawn more at a time: within them, scrolling is the browser's work alone. */
const DRAWING_STEP = 7;
/** The axis reaches at least this many days beyond the view, and grows by twice as many. */
const RESERVE = 13 * 7;

/** Rows of resources with their bars, over an axis of days that grows as it is scrolled. */
export class TimelineModel<R extends Resource = Resource> {
  /** The axis starts on a Sunday. */
  @observable accessor firstDay: Day;
  @observable accessor dayCount = 0;
  /** The day at the left edge of the view, with the part of it that is scrolled out. */
  @observable accessor leftDay: number;
  /** Where a dragged bar would land, and where the pointer is. */
  @observableRef accessor preview: { bar: Bar; clientX: number; clientY: number } | undefined;
  /** The row in which a bar was dropped. It stays in its place when the others get their heights. */
  landedIn: string | undefined;
  @observable private accessor daysInView = 0;
  @observableRef private accessor heldHeights: ReadonlyMap<string, number> | undefined;
  readonly #closedGroups = observable.map<string, true>();
  /** The day that the view is gliding to. */
  @observable accessor goal: Day | undefined;

  constructor(
    readonly source: TimelineSource<R>,
    start: Day,
  ) {
    this.firstDay = sundayOf(start);
    this.leftDay = start;
    this.#reach(start);
  }

  /** Group headers and rows from top to bottom. Bars that overlap lie in lanes below each other, near the view. */
  @computed get lines(): readonly Line<R>[] {
    return this.source
      .groups()
      .filter(({ resources }) => resources.length)
      .flatMap((group): Line<R>[] => {
        const isOpen = !this.#closedGroups.has(group.name);
        const header: Line<R> = {
          kind: "group",
          key: `group ${group.name}`,
          height: GROUP_HEIGHT,
          group,
          isOpen,
        };
        return isOpen ? [header, ...group.resources.map((resource) => this.#lineOf(resource))] : [header];
      });
  }

  /** The days to draw, in whole weeks: from `from` up to the day before `to`. */
  @computed get from(): Day {
    return this.#stepAt(this.leftDay - 1);
  }

  @computed get to(): Day {
    return this.#stepAt(this.leftDay + this.daysInView) + DRAWING_STEP;
  }

  /** The first day of which most is seen. */
  @computed get visibleStart(): Day {
    return Math.round(this.leftDay);
  }

  /** Whether the left edge of the view can cut off the start of a bar before other days are drawn. */
  isAtEdge({ start, end }: Bar): boolean {
    return start < this.from + DRAWING_STEP + 1 && end > this.from + 1;
  }

  /** How far from the start of the axis a day lies, in pixels. */
  offsetOf(day: number): number {
    return (day - this.firstDay) * DAY_WIDTH;
  }

  /** Takes over what the view shows. */
  @action
  look(scrollLeft: number, width: number): void {
    this.leftDay = this.firstDay + scrollLeft / DAY_WIDTH;
    this.daysInView = width / DAY_WIDTH;
    if (this.goal === this.visibleStart) this.goal = undefined;
    this.#reach(this.leftDay);
  }

  @action
  scrollToDay(day: Day): void {
    this.#reach(day);
    this.goal = day;
  }

  /** Goes on from where the view is heading, so that quick clicks add up. */
  shift(days: number): void {
    this.scrollToDay((this.goal ?? this.visibleStart) + days);
  }

  /** The user scrolls, which ends a glide. */
  @action
  dropGoal(): void {
    this.goal = undefined;
  }

  @action
  toggleGroup({ name }: ResourceGroup<R>): void {
    if (!this.#closedGroups.delete(name)) this.#closedGroups.set(name, true);
  }

  /** Rows keep their heights while a bar is dragged over them, or else it would get into another one. */
  @action
  holdRows(): void {
    this.heldHeights ??= new Map(this.lines.map(({ key, height }) => [key, height]));
  }

  @action
  releaseRows(): void {
    this.landedIn = this.preview?.bar.resourceId;
    this.heldHeights = undefined;
    this.preview = undefined;
  }

  @action
  showPreview(preview?: TimelineModel["preview"]): void {
    this.preview = preview;
  }

  /** Those of the drawn days: others would keep a row as high as on its busiest day. */
  @computed get #barsByResource(): ReadonlyMap<string, Bar[]> {
    const { from, to } = this;
    const drawn = this.source.bars().filter(({ start, end }) => start < to && end > from);
    return groupBy(drawn, ({ resourceId }) => resourceId);
  }

  #stepAt(day: number): Day {
    return this.firstDay + Math.floor((day - this.firstDay) / DRAWING_STEP) * DRAWING_STEP;
  }

  #lineOf(resource: R): Line<R> {
    const lanes = lanesOf(this.#barsByResource.get(resource.id) ?? []);
    const needed = Math.max(1, lanes.length) * (BAR_HEIGHT + BAR_MARGIN) + BAR_MARGIN;
    const height = this.heldHeights?.get(resource.id) ?? needed;
    return { kind: "resource", key: resource.id, height, resource, lanes };
  }

  /** Lets the axis grow until a view that starts at this day lies well within it. */
  #reach(day: number): void {
    const end = Math.max(this.firstDay + this.dayCount, Math.ceil(day + this.daysInView));
    const isNearEnd = day + this.daysInView + RESERVE > end;
    if (day - RESERVE < this.firstDay) this.firstDay = sundayOf(Math.floor(day) - 2 * RESERVE);
    this.dayCount = end + (isNearEnd ? 2 * RESERVE : 0) - this.firstDay;
  }
}

function lanesOf(bars: readonly Bar[]): Bar[][] {
  const lanes: Bar[][] = [];
  for (const bar of [...bars].sort((a, b) => a.start - b.start || b.end - a.end)) {
    const free = lanes.find((lane) => lane[lane.length - 1].end <= bar.start);
    if (free) free.push(bar);
    else lanes.push([bar]);
  }
  return lanes;
}
