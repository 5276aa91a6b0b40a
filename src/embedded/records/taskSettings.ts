export type { BusinessCategory, TaskStatus, TaskType } from "../../base/transfer/taskProtocol";

export interface QuickFilterSetting {
  id: string;
  createdAt?: string;
  lastChange?: string;
  businessCategoryId?: string;
}

/** A record that the server doesn't have yet. */
export type New<T> = Omit<T, "id">;
