import type { MapEvents } from "./MapEvents";

/** The selected records of a map. Going to a record selects it, or takes that back. */
export class DataMapModel<R> {
  readonly #selected = new Set<R>();

  constructor(
    private readonly events: MapEvents<R>,
    /** Is notified of every change, also of a silent one. */
    private readonly redraw: (records: R[]) => void,
    until: AbortSignal,
  ) {
    const toggle = (record: R) =>
      this.isSelected(record) ? this.deselect([record]) : this.select([record], { keepExisting: true });
    events.on("navigate", toggle, until);
  }

  /** In the order in which they were selected. */
  get records(): R[] {
    return [...this.#selected];
  }

  isSelected(record: R): boolean {
    return this.#selected.has(record);
  }

  select(records: readonly R[], { keepExisting = false } = {}): void {
    const wanted = new Set(records);
    this.#change(records, keepExisting ? [] : this.records.filter((record) => !wanted.has(record)), false);
  }

  /** A silent change can't be refused, and no listener is notified. */
  deselect(records: readonly R[], { silent = false } = {}): void {
    this.#change([], records, silent);
  }

  #change(toSelect: readonly R[], toDeselect: readonly R[], silent: boolean): void {
    const { events } = this;
    const left = toDeselect.filter(
      (record) => this.isSelected(record) && (silent || events.fire("beforedeselect", record)),
    );
    const joined = toSelect.filter(
      (record) => !this.isSelected(record) && events.fire("beforeselect", record),
    );
    if (!left.length && !joined.length) return;
    for (const record of left) this.#selected.delete(record);
    for (const record of joined) this.#selected.add(record);
    this.redraw([...left, ...joined]);
    if (silent) return;
    for (const record of left) events.fire("deselect", record);
    for (const record of joined) events.fire("select", record);
    events.fire("selectionchange", this.records);
  }
}

/** Knows which record the user has gone to. On a map, only clicks on pins lead anywhere. */
export class MapNav<R> {
  record: R | undefined;
  previousRecord: R | undefined;

  constructor(
    private readonly events: MapEvents<R>,
    until: AbortSignal,
  ) {
    events.on("itemclick", (clicked) => void (Array.isArray(clicked) || this.#goTo(clicked)), until);
  }

  #goTo(record: R): void {
    if (record !== this.record) {
      this.previousRecord = this.record;
      this.record = record;
      this.events.fire("focuschange", record, this.previousRecord);
    }
    this.events.fire("navigate", record, this.previousRecord);
  }
}
