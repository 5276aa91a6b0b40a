/*
 * Builds the services of the embedded pages on demand and keeps one instance of each. A caller
 * asks `service` for a name; if `made` has no instance yet, the maker of that name runs, and it
 * fetches what its constructor needs through `service` again. So dependencies come into being
 * before their users, and whoever needs the same name shares the same object. Nothing here removes
 * an instance, so each one lasts as long as the module.
 */
import { Info, type PlatformFacts } from "../core/settings/Info";
import { AuthADService } from "./services/AuthADService";
import { BusinessCategoryApiService } from "./services/api/BusinessCategoryApiService";
import {
  FormGroupApiService,
  PartnerApiService,
  TagApiService,
  TenantUserApiService,
  UserRoleApiService,
} from "./services/api/directoryClients";
import { QuickFilterSettingApiService } from "./services/api/QuickFilterSettingApiService";
import { TaskApiService } from "./services/api/TaskApiService";
import { TaskStatusApiService } from "./services/api/TaskStatusApiService";
import { TaskTypeApiService } from "./services/api/TaskTypeApiService";
import { BusinessCategoryService } from "./services/BusinessCategoryService";
import { CurrentUserService } from "./services/CurrentUserService";
import { FetchApiService } from "./services/FetchApiService";
import { FormGroupService } from "./services/FormGroupService";
import { LocalFormService } from "./services/LocalFormService";
import { LocalStorageService } from "./services/LocalStorageService";
import { PartnerService } from "./services/PartnerService";
import { QuickFilterService } from "./services/QuickFilterService";
import { TagService } from "./services/TagService";
import { TaskManagementService } from "./services/TaskManagementService";
import { TaskService } from "./services/TaskService";
import { TaskStatusService } from "./services/TaskStatusService";
import { TaskTypeService } from "./services/TaskTypeService";
import { TemplateService } from "./services/TemplateService";
import { TenantUserService } from "./services/TenantUserService";
import { UserRoleService } from "./services/UserRoleService";

/**
 * The key is what callers pass, the type is what they get back: `service("ITagService")` is a
 * `TagService` without a cast at the call.
 */
interface Services {
  IAppInfo: PlatformFacts;
  ILocalStorageService: LocalStorageService;
  IFetchApiService: FetchApiService;
  IAuthADService: AuthADService;
  ICurrentUserService: CurrentUserService;
  ILocalFormService: LocalFormService;
  ITemplateService: TemplateService;
  IBusinessCategoryApiService: BusinessCategoryApiService;
  IBusinessCategoryService: BusinessCategoryService;
  IFormGroupService: FormGroupService;
  IPartnerApiService: PartnerApiService;
  IPartnerService: PartnerService;
  IQuickFilterSettingApiService: QuickFilterSettingApiService;
  IQuickFilterService: QuickFilterService;
  ITagApiService: TagApiService;
  ITagService: TagService;
  ITaskApiService: TaskApiService;
  ITaskService: TaskService;
  ITaskManagementService: TaskManagementService;
  ITaskStatusApiService: TaskStatusApiService;
  ITaskStatusService: TaskStatusService;
  ITaskTypeApiService: TaskTypeApiService;
  ITaskTypeService: TaskTypeService;
  ITenantUserApiService: TenantUserApiService;
  ITenantUserService: TenantUserService;
  IUserRoleService: UserRoleService;
}

/**
 * The mapped type demands a maker for each name, with the matching result, so a service added
 * above without one doesn't compile. As the makers are functions, loading the module constructs
 * nothing, and their order in the table doesn't matter.
 */
const makers: { [Name in keyof Services]: () => Services[Name] } = {
  // Not constructed here: the imported object itself is handed out.
  IAppInfo: () => Info,
  ILocalStorageService: () => new LocalStorageService(),
  // The API clients must share this instance. It holds the requests that are still on their way,
  // and a write clears them; with an instance per client, a write through one would leave
  // another's running reads open to be joined.
  IFetchApiService: () => new FetchApiService(),
  IAuthADService: () => new AuthADService(),
  // Making this service has an effect at once: its constructor loads the user from local storage
  // if the store has none.
  ICurrentUserService: () => new CurrentUserService(service("ILocalStorageService")),
  ILocalFormService: () => new LocalFormService(),
  ITemplateService: () => new TemplateService(),
  IBusinessCategoryApiService: () => new BusinessCategoryApiService(service("IFetchApiService")),
  IBusinessCategoryService: () => new BusinessCategoryService(service("IBusinessCategoryApiService")),
  // The API client is made in place and has no name of its own, so it can't be had through
  // `service`. The same goes for the one of the user roles.
  IFormGroupService: () => new FormGroupService(new FormGroupApiService(service("IFetchApiService"))),
  IPartnerApiService: () => new PartnerApiService(service("IFetchApiService")),
  IPartnerService: () => new PartnerService(service("IPartnerApiService")),
  IQuickFilterSettingApiService: () => new QuickFilterSettingApiService(service("IFetchApiService")),
  IQuickFilterService: () => new QuickFilterService(service("IQuickFilterSettingApiService")),
  ITagApiService: () => new TagApiService(service("IFetchApiService")),
  ITagService: () => new TagService(service("ITagApiService")),
  ITaskApiService: () => new TaskApiService(service("IFetchApiService")),
  // Asked for first, this makes the task client and with it `IFetchApiService`, then the services
  // for users, statuses and types, each after its own client. Those clients find the fetch service
  // already in `made`.
  ITaskService: () =>
    new TaskService(
      service("ITaskApiService"),
      service("ITenantUserService"),
      service("ITaskStatusService"),
      service("ITaskTypeService"),
    ),
  ITaskManagementService: () => new TaskManagementService(),
  ITaskStatusApiService: () => new TaskStatusApiService(service("IFetchApiService")),
  ITaskStatusService: () => new TaskStatusService(service("ITaskStatusApiService")),
  ITaskTypeApiService: () => new TaskTypeApiService(service("IFetchApiService")),
  ITaskTypeService: () => new TaskTypeService(service("ITaskTypeApiService")),
  ITenantUserApiService: () => new TenantUserApiService(service("IFetchApiService")),
  ITenantUserService: () => new TenantUserService(service("ITenantUserApiService")),
  IUserRoleService: () => new UserRoleService(new UserRoleApiService(service("IFetchApiService"))),
};

const made: Partial<Services> = {};

/** The one service of that name, made when it is first asked for. */
export function service<Name extends keyof Services>(name: Name): Services[Name] {
  const known = made[name] as Services[Name] | undefined;
  if (known) return known;
  const service = makers[name]();
  // Stored only once the maker has returned. If a maker throws, nothing is kept and the next call
  // tries again. Two makers that asked for each other would call one another without end, so
  // dependencies must not form a circle.
  made[name] = service;
  return service;
}
