import { clientsClaim } from "workbox-core";
import { cleanupOutdatedCaches, matchPrecache, precacheAndRoute } from "workbox-precaching";
import { NavigationRoute, registerRoute } from "workbox-routing";
import { NetworkFirst } from "workbox-strategies";
import { offlineAnswers } from "./core/requests/offlineAnswers";

/** The worker's own global object; the build puts the list of the application's files there. */
declare const self: { skipWaiting(): void; __WB_MANIFEST: { url: string; revision: string | null }[] };

const patience = 3000;

self.skipWaiting();
clientsClaim();
cleanupOutdatedCaches();

// A stored page asks for the files of its own version, which a newer worker has dropped: the server's goes first.
registerRoute(new NavigationRoute(({ request }) => answerPage(request), { denylist: [/^\/api\//] }));
precacheAndRoute(self.__WB_MANIFEST);

// An installation changes its settings without a new build.
registerRoute(/\/settings\.js$/, new NetworkFirst({ cacheName: "vexo-settings" }));

registerRoute(
  ({ url }) => url.href.includes("/dataviews/forms/"),
  new NetworkFirst({
    cacheName: offlineAnswers,
    plugins: [
      {
        // The time stamp would make every answer the only one of its kind.
        cacheKeyWillBeUsed: async ({ request }) => new Request(withoutTimeStamp(request.url), request),
        cacheWillUpdate: async ({ response }) => (response.ok ? response : null),
      },
    ],
  }),
);

async function answerPage(request: Request): Promise<Response> {
  const online = fetch(request).catch(() => undefined);
  const tired = new Promise<undefined>((resolve) => setTimeout(resolve, patience));
  const answer = await Promise.race([online, tired]);
  if (answer?.ok) return answer;
  return (await matchPrecache("/index.html")) ?? (await online) ?? Response.error();
}

function withoutTimeStamp(address: string): string {
  return address.replace(/_dc=\d+&?/, "");
}
