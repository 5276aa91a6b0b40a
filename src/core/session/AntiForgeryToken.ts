import { failure, type RequestOptions, send } from "../../base/transfer/http";
import { Config } from "../settings/Config";

/** The token that goes with every request, so that no other page can write in the user's name. */
class AntiForgeryToken {
  /** None before the first request that needs one, and after signing out. */
  held: string | undefined;
  #request: Promise<string> | undefined;
  /** Nobody would be told of the request's failure. */
  #isSilent = false;

  /**
   * Fetches the token, once for all who need it. A new session needs a fresh one. Silent: a failure is told to the
   * caller only, so others don't wait for that request.
   */
  ensure({ fresh = false, silent = false } = {}): Promise<string> {
    if (this.#request && !fresh && (silent || this.held || !this.#isSilent)) return this.#request;
    const request = fetchToken(silent);
    this.#request = request;
    this.#isSilent = silent;
    request.then(
      (token) => {
        // One that others haven't waited for serves whoever has: they send what is held.
        if (this.#request === request || !this.held) this.held = token;
      },
      () => {
        if (this.#request === request) this.drop(); // the next request fetches it again
      },
    );
    return request;
  }

  drop(): void {
    this.held = undefined;
    this.#request = undefined;
  }
}

/** The one token of the session. */
export const antiForgeryToken = new AntiForgeryToken();

async function fetchToken(silentRefresh: boolean): Promise<string> {
  const options: RequestOptions = { url: `${Config.apiUrl}account/xsrf`, priority: "high", silentRefresh };
  const answer = await send(options);
  // A page about the server's maintenance is no token, and no header could hold it.
  if (/^$|[\s<]/.test(answer.responseText.trim())) throw failure(answer, options);
  return answer.responseText;
}
