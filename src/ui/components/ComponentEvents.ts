/** The events of every component, with their arguments. A class that has more declares them all as its `emits`. */
export interface ComponentEvents {
  /** The component is on the page for the first time. */
  afterrender: [];
  destroy: [];
  click: [];
  /** What was wrong with the component is right now, or the other way round. */
  validitychange: [valid: boolean];
  /** The user has dragged the component to another size. */
  resized: [width: number, height: number];
  /** The component has got the size that it was dragged to. */
  afterresize: [];
}

/** Events by name, each with a list of arguments. */
export type EventArguments<Events> = { [Name in keyof Events]: unknown[] };
