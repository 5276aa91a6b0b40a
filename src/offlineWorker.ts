import { clientsClaim } from "workbox-core";
import { cleanupOutdatedCaches, matchPrecache, precacheAndRoute } from "workbox-precaching";
import { NavigationRoute, registerRoute } from "workbox-routing";
import { NetworkFirst } from "workbox-strategies";
import { OFFLINE_ANSWERS } from "./core/requests/offlineAnswers";

interface InstallEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}

/** The worker's own global object; the build puts the list of the application's files there. */
declare const self: {
  skipWaiting(): void;
  addEventListener(name: "install", listener: (event: InstallEvent) => void): void;
  __WB_MANIFEST: { url: string; revision: string | null }[];
};

const PATIENCE = 3000;

self.skipWaiting();
clientsClaim();
cleanupOutdatedCaches();

// A stored page asks for the files of its own version, which a newer worker has dropped: the server's goes first.
registerRoute(new NavigationRoute(({ request }) => answerPage(request), { denylist: [/^\/api\//] }));
precacheAndRoute(self.__WB_MANIFEST);

// An installation changes its settings without a new build. The first page has read them before this worker began.
const settings = new NetworkFirst({ cacheName: "vexo-settings", networkTimeoutSeconds: PATIENCE / 1000 });
registerRoute(/\/settings\.js$/, settings);
self.addEventListener("install", (event) =>
  event.waitUntil(settings.handle({ event, request: "/settings.js" })),
);

registerRoute(
  ({ url }) => url.href.includes("/dataviews/forms/"),
  ({ request }) => answerDataView(request),
);

async function answerPage(request: Request): Promise<Response> {
  const online = fetch(request).catch(() => undefined);
  const tired = new Promise<undefined>((resolve) => setTimeout(resolve, PATIENCE));
  const answer = await Promise.race([online, tired]);
  if (answer?.ok) return answer;
  return (await matchPrecache("/index.html")) ?? (await online) ?? Response.error();
}

/** The server's answer, or without a connection the last good one. */
async function answerDataView(request: Request): Promise<Response> {
  // Opened before asking: when the user changes meanwhile, the answer goes into a cache that is deleted already.
  const cache = await caches.open(OFFLINE_ANSWERS);
  // The time stamp would make every answer the only one of its kind.
  const key = new Request(request.url.replace(/_dc=\d+&?/, ""), request);
  const answer = await fetch(request).catch(() => undefined);
  if (answer?.ok) await cache.put(key, answer.clone()).catch(() => undefined); // a full device keeps none
  return answer ?? (await cache.match(key)) ?? Response.error();
}
