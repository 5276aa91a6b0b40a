import { raise } from "../../base/events/raise";
import { RequestError } from "../../base/transfer/http";
import { ZaduVoz } from "../embedding/ZaduVoz";
import { failedResponseOf } from "../errors/failedResponseOf";

/** The token that goes with every request, so that no other page can write in the user's name. */
export class AntiForgeryToken {
  /** None before the first request that needs one, and after signing out. */
  held: string | undefined;

  /** Fetches the token unless one is held. A new session needs a fresh one. */
  async ensure({ fresh = false } = {}): Promise<string> {
    if (this.held && !fresh) return this.held;
    const client = (await ZaduVoz.getAppService()).getFetchApiService();
    try {
      this.held = await client.ensureXsrfToken(fresh);
      return this.held;
    } catch (error) {
      throw reported(error);
    }
  }

  drop(): void {
    this.held = undefined;
    const forget = ZaduVoz.getAppService().then((service) => service.getFetchApiService().unsetXsrfToken());
    forget.catch(() => undefined); // without the layer, there is nothing to forget
  }
}

/** The embedded layer's client leaves the notice to whoever asked. */
function reported(error: unknown): unknown {
  const response = failedResponseOf(error);
  if (!response) return error;
  const options = { method: "GET", url: "account/xsrf" } as const;
  raise({ response, options });
  return new RequestError({ ...response, contentType: "", headers: new Headers() }, options);
}
