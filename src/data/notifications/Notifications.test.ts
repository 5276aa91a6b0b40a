/*
 * Runs the one shared Notifications collection against a stubbed fetch and a clock moved by hand,
 * so that five minutes pass at once. In the first test the stub notes the timestamp of each
 * question, which shows both whether the collection asked and from where it went on. The
 * collection and its timer outlive a single test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { Notifications } from "./Notifications";

const POLL = 300_000;
const clock = new ManualClock();

afterEach(() => {
  setClock();
  vi.unstubAllGlobals();
});

test("every five minutes the news since the last change are added, unless there are too many already", async () => {
  setClock(clock);
  const isLoggedIn = vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  const asked: (string | null)[] = [];
  let answer: object[] = [
    { notificationId: "1", lastChange: "2026-01-01", deleted: true },
    { notificationId: "2", lastChange: "2026-01-02" },
    { notificationId: "3", lastChange: "2026-01-03", deleted: true },
  ];
  vi.stubGlobal("fetch", async (url: string) => {
    asked.push(new URL(url).searchParams.get("timestamp"));
    return new Response(JSON.stringify(answer));
  });
  const ids = (records: readonly { notificationId?: string }[]) => records.map((each) => each.notificationId);

  // The second load must not start a second timer, or each interval would bring two questions.
  await Notifications.load();
  await Notifications.load();
  answer = [
    { notificationId: "2", lastChange: "2026-01-04", text: "Changed" },
    { notificationId: "4", lastChange: "2026-01-05" },
  ];
  // The latest change known is 2026-01-03. Deleted record 1 is older and goes before the question
  // is sent; 3 stays, because it carries that very time.
  await clock.advance(POLL);
  await vi.waitFor(() => expect(ids(Notifications.shown)).toEqual(["4", "2"]));
  expect(ids(Notifications.records)).toEqual(["2", "3", "4"]);
  expect(Notifications.find("2")?.text).toBe("Changed");

  // Two intervals pass without a question: first nobody is logged in, then 1000 records are shown.
  isLoggedIn.mockReturnValueOnce(false);
  await clock.advance(POLL);
  Notifications.loadData(Array.from({ length: 1000 }, (_, index) => ({ notificationId: String(index) })));
  await clock.advance(POLL);
  expect(asked).toEqual([null, null, "2026-01-03"]);

  // With no lastChange to go on from, the timestamp is left out.
  Notifications.loadData([{ notificationId: "5" }]);
  await clock.advance(POLL);
  expect(asked).toHaveLength(4);
  expect(asked[3]).toBeNull();
});

test("the latest notification comes first, however many digits its id begins with", () => {
  const ids = ["6b31665420e5ddd08a2de4b1", "6b316634649abf54a1431fc0", "6b3166333e4694578d6c1971"];
  // The seventh character puts 5 before 3, the eighth 4 before 3.
  Notifications.loadData([ids[1], ids[0], ids[2]].map((notificationId) => ({ notificationId })));
  expect(Notifications.shown.map(({ notificationId }) => notificationId)).toEqual(ids);
});

test.each(["login", "logout"] as const)(
  "after a %s nothing is left, not even of a late answer",
  async (event) => {
    setClock(clock);
    vi.stubGlobal("fetch", async () => {
      // The event empties the collection while the load still waits for its answer.
      app.fire(event);
      return new Response(JSON.stringify([{ notificationId: "2" }]));
    });
    Notifications.loadData([{ notificationId: "1" }]);
    await Notifications.load({ add: true }).catch(() => undefined);
    expect(Notifications.records).toEqual([]);
  },
);
