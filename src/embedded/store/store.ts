import { compareStructural, reaction, runInAction } from "mobx";
import type { Named } from "../records/directory";
import type { BusinessCategory, QuickFilterSetting } from "../records/taskSettings";
import { CurrentUserSlice } from "./CurrentUserSlice";
import { ListSlice } from "./ListSlice";
import { LocalFormsSlice } from "./LocalFormsSlice";
import { TagsSlice } from "./TagsSlice";
import { TaskManagementSlice } from "./TaskManagementSlice";
import { TaskStatusesSlice } from "./TaskStatusesSlice";
import { TasksSlice } from "./TasksSlice";
import { TaskTypesSlice } from "./TaskTypesSlice";
import { TemplatesSlice } from "./TemplatesSlice";
import { TenantUsersSlice } from "./TenantUsersSlice";

/** Everything that the embedded pages know. The main layer pushes in what it holds itself. */
export const store = {
  currentUser: new CurrentUserSlice(),
  localForms: new LocalFormsSlice(),
  templates: new TemplatesSlice(),
  tasks: new TasksSlice(),
  taskManagement: new TaskManagementSlice(),
  taskTypes: new TaskTypesSlice(),
  taskStatuses: new TaskStatusesSlice(),
  tenantUsers: new TenantUsersSlice(),
  tags: new TagsSlice(),
  partners: new ListSlice<Named>(),
  businessCategories: new ListSlice<BusinessCategory>(),
  quickFilters: new ListSlice<QuickFilterSetting>(),
  formGroups: new ListSlice<Named>(),
  userRoles: new ListSlice<Named>(),
};

export type Store = typeof store;

/** Forgets everything, so that the next user sees nothing of the last one's. */
export function resetStore(): void {
  runInAction(() => {
    for (const slice of Object.values(store)) slice.reset();
  });
}

/** Tells the present value, unless there is none, and then each one that differs. Answers how to end it. */
export function subscribeToSelector<T>(
  selector: (state: Store) => T,
  callback: (value: T) => void,
): () => void {
  let last: T | undefined;
  const tell = (value: T) => {
    if (compareStructural(value, last)) return;
    last = value;
    callback(value);
  };
  return reaction(() => selector(store), tell, { fireImmediately: true });
}
