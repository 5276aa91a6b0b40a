import { raise } from "../../base/events/raise";
import { hookRequests } from "../../base/transfer/http";
import { app } from "../app";
import { Account } from "../session/Account";
import { presentOwner } from "../session/presentOwner";
import { Config } from "../settings/Config";
import { Info } from "../settings/Info";
import { givenUpWrites } from "./givenUpWrites";

/** Gives every request its headers, and reports every failed one. */
export function hookAllRequests(): void {
  hookRequests({
    before({ url, method, binary, withCredentials }, headers) {
      if (withCredentials === false) return; // a foreign host, which would refuse headers that it doesn't know
      headers.set("accept", binary ? "application/octet-stream" : "application/json");
      headers.set("X-App-Version", Info.version);
      // Who the user is concerns nobody but our own server.
      if (!url.startsWith(Config.apiUrl)) return;
      Account.addIdentityHeaders(headers);
      // Browsers let through to another address only the headers that its server has allowed.
      if (url.startsWith(Config.originUrl)) givenUpWrites.begin(method, headers);
    },
    after: givenUpWrites.end,
    sender: ({ url }) => (url.startsWith(Config.apiUrl) ? presentOwner() : undefined),
    succeeded({ url }) {
      if (url.startsWith(Config.apiUrl)) app.fire("serveranswer");
    },
    failed(answer, options) {
      const mayReport = app.fire("beforerequestexception", answer, options);
      if (mayReport && !options.silentRefresh) raise({ response: answer, options });
    },
  });
}
