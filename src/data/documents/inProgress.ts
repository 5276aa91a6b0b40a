import { pageSize } from "../../ui/pageSize";

/** What the tab with the device's own documents is called. */
export function inProgress(): string {
  return pageSize.isSmall ? "WIP" : "In Progress";
}
