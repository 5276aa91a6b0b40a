import type { MapEvents } from "./MapEvents";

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
