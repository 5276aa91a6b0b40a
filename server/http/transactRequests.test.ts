import Fastify from "fastify";
import { expect, onTestFinished, test } from "vitest";
import type { Store } from "../store/openStore.ts";
import { transactRequests } from "./transactRequests.ts";

test.each([false, true])(
  "whoever's answer takes long to write is known to hold up the others (slow: %s)",
  async (slow) => {
    const app = Fastify();
    onTestFinished(() => app.close());
    let isWatched = false;
    const beginTurn = () => {
      isWatched = true;
      return () => {
        isWatched = false;
      };
    };
    const transaction = (work: () => unknown) => work();
    // Comes before the route, since an `onRoute` hook sees only routes added later.
    transactRequests(app, { transaction, watch: { beginTurn } } as unknown as Store);
    // `toJSON` runs during serialization, so the answer itself reports the flag at that moment.
    app.get("/", { config: { open: true, slow } }, async () => ({ toJSON: () => ({ isWatched }) }));
    expect((await app.inject("/")).json()).toEqual({ isWatched: true });
    expect(isWatched).toBe(false);
  },
);
