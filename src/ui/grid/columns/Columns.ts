import { action, compareShallow, computed, observable, observableRef } from "mobx";
import type { Entity } from "../../../base/records/Entity";
import { Column } from "./Column";
import type { ColumnSettings } from "./ColumnSettings";
import { headerCells } from "./headerCells";

/** Drawn beyond the edges of the view, so that a short scroll shows no gap. */
const MARGIN = 100;

/** The columns of a grid: their order, widths and which of them are in view. */
export class Columns<R extends Entity> {
  /** As given: headers over several are one. */
  @observableRef accessor list: readonly Column<R>[];
  /** What the grid's view shows of them, in steps of the margin. */
  @observable accessor viewLeft = 0;
  @observable accessor viewWidth = 0;
  @observable accessor room = 0;

  constructor(settings: readonly ColumnSettings<R>[]) {
    this.list = create(settings);
  }

  /** Every column that can show something, the hidden ones included. */
  @computed get every(): readonly Column<R>[] {
    return this.list.flatMap((column) => column.leaves);
  }

  /** Those that are shown, in the order in which they stand. */
  @computed({ equals: compareShallow }) get shown(): readonly Column<R>[] {
    const visible = this.list.flatMap(visibleLeaves);
    return [
      ...visible.filter((column) => column.locked === true),
      ...visible.filter((column) => !column.locked),
      ...visible.filter((column) => column.locked === "right"),
    ];
  }

  @computed get headers() {
    return headerCells(this.list, this.shown);
  }

  /** Columns give way where that makes them fit. Otherwise each keeps its full width, and the grid scrolls. */
  @computed({ equals: compareShallow }) get widths(): readonly number[] {
    const { shown, room, fullWidths } = this;
    const least = shown.map(leastWidthOf);
    // Those that share the free room hold what is longest: they give way last.
    const leastOfOthers = least.map((width, place) => (shown[place].flex ? undefined : width));
    const squeezed = squeezeWidths(squeezeWidths(fullWidths, leastOfOthers, room), least, room);
    return sumOf(squeezed) > room ? fullWidths : squeezed;
  }

  /** What the columns take when none gives way. */
  @computed({ equals: compareShallow }) get fullWidths(): readonly number[] {
    return shareWidths(this.shown, this.room);
  }

  /** Whether columns give way because there is not enough room. */
  get areSqueezed(): boolean {
    return this.shown.some(({ settings, flex }, place) => {
      return settings.leastWidth !== undefined && !flex && this.widths[place] < this.fullWidths[place];
    });
  }

  @computed get width(): number {
    return sumOf(this.widths);
  }

  /** What the columns frozen at the left and at the right take of the view. */
  @computed({ equals: compareShallow }) get frozenWidths(): readonly [left: number, right: number] {
    const widthOf = (side: boolean | "right") =>
      sumOf(this.widths.filter((_, place) => this.shown[place].locked === side));
    return [widthOf(true), widthOf("right")];
  }

  /** For a frozen column its distance from the edge that it stays at. */
  @computed get edges(): ReadonlyMap<Column<R>, { left?: number; right?: number }> {
    let left = 0;
    let right = this.width;
    return new Map(
      this.shown.map((column, index) => {
        const edge = { left, right: right - this.widths[index] };
        left += this.widths[index];
        right -= this.widths[index];
        if (!column.locked) return [column, {}];
        return [column, column.locked === "right" ? { right: edge.right } : { left: edge.left }];
      }),
    );
  }

  @computed get places(): ReadonlyMap<Column<R>, number> {
    return new Map(this.shown.map((column, index) => [column, index]));
  }

  /** Columns to draw: those in view, and those that give a row its height. */
  @computed({ equals: compareShallow }) get inView(): readonly Column<R>[] {
    let right = 0;
    return this.shown.filter((column, index) => {
      const left = right;
      right += this.widths[index];
      if (column.locked || column.settings.cellWrap) return true;
      return left < this.viewLeft + this.viewWidth + MARGIN && right > this.viewLeft - MARGIN;
    });
  }

  find(id: string): Column<R> | undefined {
    return this.every.find((column) => column.id === id);
  }

  /** Puts other columns in the place of the present ones. */
  @action
  replace(settings: readonly ColumnSettings<R>[]): void {
    this.list = create(settings);
  }

  /** Moves a column, or a header with its columns, in front of another; to the end without one. */
  @action
  move(column: Column<R>, before?: Column<R>): void {
    if (column === before) return;
    const others = this.list.filter((other) => other !== column);
    const place = before ? others.indexOf(before) : others.length;
    this.list = place < 0 ? [...others, column] : [...others.slice(0, place), column, ...others.slice(place)];
  }

  /** Takes over what the grid's view shows. */
  @action
  look(left: number, width: number): void {
    this.room = width;
    this.viewLeft = Math.floor(left / MARGIN) * MARGIN;
    this.viewWidth = Math.ceil((width + left - this.viewLeft) / MARGIN) * MARGIN;
  }
}

function create<R extends Entity>(settings: readonly ColumnSettings<R>[]): Column<R>[] {
  return settings.map((column, index) => new Column(column, String(index)));
}

function visibleLeaves<R extends Entity>(column: Column<R>): readonly Column<R>[] {
  if (column.hidden) return [];
  return column.columns?.flatMap(visibleLeaves) ?? [column];
}

/** Cells of a squeezed grid have less space around their text. */
const SPARED_PADDING = 8;

function leastWidthOf<R extends Entity>({ settings, contentWidth }: Column<R>): number | undefined {
  return settings.leastWidth && Math.max(settings.leastWidth, contentWidth - SPARED_PADDING);
}

function sumOf(widths: readonly number[]): number {
  return widths.reduce((sum, width) => sum + width, 0);
}

interface Sized {
  readonly fullWidth: number;
  readonly flex: number;
  limit(width: number): number;
}

/** The width of each column when those with a share divide what the others leave. */
function shareWidths(columns: readonly Sized[], room: number): number[] {
  const widths = columns.map(({ fullWidth }) => fullWidth);
  const open = new Set([...columns.keys()].filter((index) => columns[index].flex > 0));
  while (open.size) {
    const fixed = widths.reduce((sum, width, index) => (open.has(index) ? sum : sum + width), 0);
    const shares = [...open].reduce((sum, index) => sum + columns[index].flex, 0);
    const free = Math.max(0, room - fixed);
    const wished = [...open].map((index) => ({ index, width: (free * columns[index].flex) / shares }));
    const limited = wished.filter(({ index, width }) => isLimited(columns[index], width));
    // A column at its limit leaves the others more or less to share.
    let rest = 0; // what rounding has left so far: the last column ends where the room does
    for (const { index, width } of limited.length ? limited : wished) {
      widths[index] = columns[index].limit(width + rest);
      if (!limited.length) rest += width - widths[index];
      open.delete(index);
    }
  }
  return widths;
}

function isLimited(column: Sized, width: number): boolean {
  return Math.abs(column.limit(width) - width) > 1;
}

/** Widths that fit into the room, as far as columns give way: each by its share of what all of them can give. */
function squeezeWidths(
  widths: readonly number[],
  least: readonly (number | undefined)[],
  room: number,
): readonly number[] {
  const missing = sumOf(widths) - room;
  const spare = widths.map((width, place) => Math.max(0, width - (least[place] ?? width)));
  const all = sumOf(spare);
  if (room <= 0 || missing <= 0 || all === 0) return widths;
  const share = Math.min(1, missing / all);
  let rest = 0; // what rounding has left so far: the last column ends where the room does
  return widths.map((width, place) => {
    const exact = width - spare[place] * share + rest;
    rest = exact - Math.round(exact);
    return Math.round(exact);
  });
}
