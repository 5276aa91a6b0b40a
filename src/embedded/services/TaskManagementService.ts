/*
 * Puts the key of the chosen tab into the store's task management part.
 */
import { store } from "../store/store";
import type { TaskTabKey } from "../store/TaskManagementSlice";
import { authGuard } from "./authGuard";

@authGuard
export class TaskManagementService {
  setActiveTabKey(key: TaskTabKey): void {
    store.taskManagement.setActiveTabKey(key);
  }
}
