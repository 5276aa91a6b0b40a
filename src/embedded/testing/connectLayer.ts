import { afterAll, beforeAll, beforeEach } from "vitest";
import { type ErrorReport, handleErrorsWith } from "../../base/events/raise";
import { hookAllRequests } from "../../core/requests/hookAllRequests";
import { connectToServer } from "../../data/testing/connectToServer";
import { resetStore, store } from "../store/store";

/** Gives the tests of a file one server, and each of them an empty store in which the administrator is signed in. */
export function connectLayer() {
  const layer = {
    server: undefined as unknown as Awaited<ReturnType<typeof connectToServer>>,
    /** The failures that the user would have been notified of. */
    reported: [] as ErrorReport[],
    signIn: () => store.currentUser.setUser({ tenantId, roles: ["Admin"], timeout: "2999-01-01T00:00:00Z" }),
  };
  let tenantId: string;

  beforeAll(async () => {
    hookAllRequests();
    layer.server = await connectToServer();
    tenantId = (await layer.server.client.get("users/profile")).json[0].tenantId;
    globalThis.window ??= new EventTarget() as typeof window;
  });
  beforeEach(() => {
    resetStore();
    layer.signIn();
    layer.server.requests.length = 0;
    layer.reported.length = 0;
    handleErrorsWith((report) => layer.reported.push(report));
  });
  afterAll(() => layer.server.end());
  return layer;
}
