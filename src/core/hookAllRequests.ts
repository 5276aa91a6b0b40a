import { hookRequests } from "../base/http";
import { raise } from "../base/raise";
import { Account } from "./Account";
import { app } from "./app";
import { Config } from "./Config";
import { Info } from "./Info";

/** Gives every request its headers, and reports every failed one. */
export function hookAllRequests(): void {
  hookRequests({
    before({ url, binary, withCredentials }, headers) {
      if (withCredentials === false) return; // a foreign host, which would refuse headers that it doesn't know
      headers.set("accept", binary ? "application/octet-stream" : "application/json");
      headers.set("X-App-Version", Info.version);
      // Who the user is concerns nobody but our own server.
      if (url.startsWith(Config.apiUrl)) Account.addIdentityHeaders(headers);
    },
    failed(answer, options) {
      const mayReport = app.fire("beforerequestexception", answer, options);
      if (mayReport && !options.silentRefresh) raise({ response: answer, options });
    },
  });
}
