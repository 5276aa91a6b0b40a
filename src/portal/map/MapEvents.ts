import type { Emitter } from "../../base/events/Emitter";

/** What a map and its selection emit. A listener refuses what a "before" event announces by returning false. */
export type MapEvents<R> = Emitter<{
  mapload: [success: boolean];
  zoomchange: [zoom: number];
  /** A click on a pin names its record, one on a cluster a list. */
  itemclick: [records: R | R[]];
  itemdblclick: [records: R[]];
  itemadd: [records: R[]];
  itemremove: [records: R[]];
  beforerefresh: [];
  refresh: [];
  viewready: [];
  beforeselect: [record: R];
  select: [record: R];
  beforedeselect: [record: R];
  deselect: [record: R];
  selectionchange: [selected: R[]];
  focuschange: [record: R, previous: R | undefined];
  navigate: [record: R, previous: R | undefined];
}>;
