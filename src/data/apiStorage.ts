import type { Entity } from "../base/records/Entity";
import { type RestSettings, RestStorage } from "../base/records/RestStorage";
import type { ReadAnswer, ReadRequest } from "../base/records/Storage";
import { Account } from "../core/session/Account";
import { Config } from "../core/settings/Config";

/** Keeps records on Vexo's server, under this path of its API. */
export function apiStorage<R extends Entity>(
  path: string,
  settings: Omit<RestSettings<R>, "url"> = {},
): RestStorage<R> {
  return new ApiStorage({ ...settings, url: Config.apiUrl + path });
}

/**
 * What is asked for when the session has ended comes after the sign-in. Changes in a collection wait for that by
 * themselves; whoever writes a record without one sees to it (`Account.whileSignedIn`).
 */
class ApiStorage<R extends Entity> extends RestStorage<R> {
  override read(request: ReadRequest = {}): Promise<ReadAnswer> {
    return Account.whileSignedIn({ silentRefresh: request.silent }, () => super.read(request));
  }
}
