import type { ComponentType } from "react";

/** What a file in `sections/` exports as its default: one group of controls in all their states. */
export interface Section {
  title: string;
  /** Sections stand in this order; the same numbers by title. */
  order?: number;
  Draw: ComponentType;
}
