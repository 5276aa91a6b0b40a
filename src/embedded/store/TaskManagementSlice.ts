/*
 * Remembers which view of the task page is active; a reset leads back to "Grid".
 */
import { Slice } from "./Slice";

/** The views of the task page. */
export type TaskTabKey = "Grid" | "Scheduler";

export class TaskManagementSlice extends Slice<{ activeTabKey: TaskTabKey }> {
  constructor() {
    super({ activeTabKey: "Grid" });
  }

  setActiveTabKey(activeTabKey: TaskTabKey): void {
    this.update({ activeTabKey });
  }
}
