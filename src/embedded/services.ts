import { Info, type PlatformFacts } from "../core/settings/Info";
import { AppService } from "./AppService";
import { environment } from "./environment";
import { AuthADService } from "./services/AuthADService";
import { CurrentUserService } from "./services/CurrentUserService";
import { FetchApiService } from "./services/FetchApiService";
import { LocalFormService } from "./services/LocalFormService";
import { LocalStorageService } from "./services/LocalStorageService";
import { TemplateService } from "./services/TemplateService";

interface Services {
  IAppInfo: PlatformFacts;
  ILocalStorageService: LocalStorageService;
  IFetchApiService: FetchApiService;
  IAuthADService: AuthADService;
  ICurrentUserService: CurrentUserService;
  ILocalFormService: LocalFormService;
  ITemplateService: TemplateService;
  AppService: AppService;
}

const makers: { [Name in keyof Services]: () => Services[Name] } = {
  IAppInfo: () => Info,
  ILocalStorageService: () => new LocalStorageService(),
  IFetchApiService: () => new FetchApiService(service("IAppInfo"), environment),
  IAuthADService: () => new AuthADService(),
  ICurrentUserService: () => new CurrentUserService(service("ILocalStorageService")),
  ILocalFormService: () => new LocalFormService(),
  ITemplateService: () => new TemplateService(),
  AppService: () =>
    new AppService(
      environment,
      service("IFetchApiService"),
      service("ILocalFormService"),
      service("IAuthADService"),
      service("ICurrentUserService"),
      service("ITemplateService"),
    ),
};

const made: Partial<Services> = {};

/** The one service of that name, made when it is first asked for. */
export function service<Name extends keyof Services>(name: Name): Services[Name] {
  const known = made[name] as Services[Name] | undefined;
  if (known) return known;
  const service = makers[name]();
  made[name] = service;
  return service;
}
