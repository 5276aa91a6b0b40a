import type { Environment } from "./environment";
import { service } from "./services";

/** The services that the main layer uses: the same ones that the embedded pages get. */
export class AppService {
  constructor(private readonly environment: Environment) {
    service("ICurrentUserService"); // its first lookup brings the stored user into the store
  }

  getEnv = () => this.environment.NODE_ENV;
  getFetchApiService = () => service("IFetchApiService");
  getLocalFormService = () => service("ILocalFormService");
  getAuthADService = () => service("IAuthADService");
  getCurrentUserService = () => service("ICurrentUserService");
  getFormGroupService = () => service("IFormGroupService");
  getTagService = () => service("ITagService");
  getTaskService = () => service("ITaskService");
  getTenantUserService = () => service("ITenantUserService");
  getTemplateService = () => service("ITemplateService");
  getUserRoleService = () => service("IUserRoleService");
}
