import { failure, type RequestOptions, send } from "../../base/transfer/http";
import { Config } from "../settings/Config";

/** The token that goes with every request, so that no other page can write in the user's name. */
class AntiForgeryToken {
  /** None before the first request that needs one, and after signing out. */
  held: string | undefined;
  #request: Promise<string> | undefined;

  /** Fetches the token, once for all who need it. A new session needs a fresh one. */
  ensure({ fresh = false } = {}): Promise<string> {
    if (this.#request && !fresh) return this.#request;
    const request = fetchToken();
    this.#request = request;
    request.then(
      (token) => {
        if (this.#request === request) this.held = token;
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

async function fetchToken(): Promise<string> {
  const options: RequestOptions = { url: `${Config.apiUrl}account/xsrf`, priority: "high" };
  const answer = await send(options);
  // A page about the server's maintenance is no token, and no header could hold it.
  if (/^$|[\s<]/.test(answer.responseText.trim())) throw failure(answer, options);
  return answer.responseText;
}
