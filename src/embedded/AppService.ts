import type { Environment } from "./environment";
import type { AuthADService } from "./services/AuthADService";
import type { CurrentUserService } from "./services/CurrentUserService";
import type { FetchApiService } from "./services/FetchApiService";
import type { LocalFormService } from "./services/LocalFormService";
import type { TemplateService } from "./services/TemplateService";

/** The services that the main layer uses: the same ones that the embedded pages get. */
export class AppService {
  constructor(
    private readonly environment: Environment,
    private readonly fetchApi: FetchApiService,
    private readonly localForms: LocalFormService,
    private readonly authAD: AuthADService,
    private readonly currentUser: CurrentUserService,
    private readonly templates: TemplateService,
  ) {}

  getEnv = () => this.environment.NODE_ENV;
  getFetchApiService = () => this.fetchApi;
  getLocalFormService = () => this.localForms;
  getAuthADService = () => this.authAD;
  getCurrentUserService = () => this.currentUser;
  getTemplateService = () => this.templates;
}
