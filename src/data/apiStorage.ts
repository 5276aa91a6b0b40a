import type { Entity } from "../base/records/Entity";
import { type RestSettings, RestStorage } from "../base/records/RestStorage";
import { Config } from "../core/settings/Config";

/** Keeps records on Vexo's server, under this path of its API. */
export function apiStorage<R extends Entity>(
  path: string,
  settings: Omit<RestSettings<R>, "url"> = {},
): RestStorage<R> {
  return new RestStorage({ ...settings, url: Config.apiUrl + path });
}
