import { afterEach, expect, test, vi } from "vitest";
import { applyChanges } from "../values/applyChange";
import { Collection } from "./Collection";
import { text } from "./fields";
import { RestStorage } from "./RestStorage";
import { record } from "./record";
import { isUnsentWaiting, sendUnsent } from "./UnsentRecords";

class Member extends record({ id: text(), name: text(), title: text() }) {}

afterEach(() => vi.unstubAllGlobals());

/** The same numbers for the same seed. */
function randomFrom(seed: number) {
  // The added 1 keeps seed 0 from starting at zero, where multiplying would stay forever. The
  // products remain below 2^53 and so are exact. For seed 0 the first state is 48271, and
  // random(6) gives 1.
  let state = seed * 7919 + 1;
  return (count: number) => {
    state = (state * 48271) % 2147483647;
    return state % count;
  };
}

/**
 * A timer fires only after the promise callbacks that are ready have run.
 */
const aMoment = () => new Promise((resolve) => setTimeout(resolve));

test.each(Array.from({ length: 100 }, (_, seed) => seed))(
  "whatever happens to line and answers, the server ends with what the list shows, and no colleague's work is undone (%i)",
  async (seed) => {
    const random = randomFrom(seed);
    const hasColleague = seed % 2 > 0;
    const stored = new Map<string, Record<string, unknown>>([
      ["1", { id: "1", name: "Ann", title: "Old" }],
      ["2", { id: "2", name: "Bob" }],
    ]);
    let isDead = false;
    let isFaulty = true;
    let count = 0;
    /** Titles that the user wants to have stored. */
    const wanted = new Set<unknown>();
    /** Colleagues' titles that something else than such a wish has replaced. */
    const undone: unknown[] = [];

    const write = (
      method: string,
      id: string,
      { changedFrom, takenBack, ...sent }: Record<string, never>,
    ) => {
      const before = stored.get(id);
      if (method === "DELETE") return void stored.delete(id);
      // With changedFrom the sent changes are applied to the row as it is now; otherwise the sent
      // fields replace those of the row.
      const next =
        before && changedFrom ? applyChanges(before, sent, changedFrom, takenBack) : { ...before, ...sent };
      // The id comes last, so a body can't give the row another one.
      stored.set(id, { ...next, id });
      const { title } = stored.get(id) ?? {};
      // Counts as undone only if a PUT replaces a colleague's title with one the user doesn't want
      // stored.
      const isTheirs = method === "PUT" && String(before?.title).startsWith("Theirs");
      if (isTheirs && title !== before?.title && !wanted.has(title)) undone.push([before?.title, title]);
    };
    vi.stubGlobal("fetch", async (url: string, { method = "GET", body, headers }: RequestInit) => {
      // 0 fails before anything is written, 1 answers 503 without writing, 2 writes but loses the
      // answer, 3 writes and answers late, 4 and 5 answer at once. A GET knows only the first two
      // faults.
      const fault = isDead ? 0 : isFaulty ? random(6) : 5;
      if (fault === 0) throw new TypeError("offline");
      if (fault === 1) {
        await aMoment();
        return Response.json({}, { status: 503 });
      }
      if (method === "GET") return Response.json([...stored.values()]);
      // A new record's key serves as its id, so a repeated creation meets the same row. Otherwise
      // the path gives it: "/members/1" splits into "", "members" and "1".
      const id = new Headers(headers).get("idempotency-key") ?? new URL(url).pathname.split("/")[2];
      // A late change must not bring a deleted row back.
      if (method === "PUT" && !stored.has(id)) return Response.json({}, { status: 404 });
      write(method, id, JSON.parse(String(body ?? "{}")));
      // Made before the wait, so a late answer shows the row as it was when written, without a
      // colleague's later change.
      const answer = Response.json({ ...stored.get(id) });
      if (fault < 4) await aMoment();
      if (fault === 2) throw new TypeError("cut");
      return answer;
    });

    const storage = new RestStorage<Member>({ url: "https://api.example/members" });
    const members = new Collection(Member, { storage, writesAtOnce: true });
    members.loadData([...stored.values()]);
    // With an empty list the index is NaN and the member undefined, so only the count and the
    // wanted titles change.
    const type = (member = members.records[random(members.records.length)]) => {
      count += 1;
      wanted.add(`Mine ${count}`);
      member?.set({ title: `Mine ${count}` }, "edit");
    };
    const events = [
      type,
      type,
      () => members.add(new Member({ name: `New ${count++}` })),
      () => members.records.length && members.remove(members.records[random(members.records.length)], "edit"),
      async () => {
        // Noted before the discard, after which the user no longer wants these titles. One that
        // still replaced a colleague's title would then count as undone.
        const titles = members.unsent.map(({ title }) => title);
        const discard = members.noteUnsent();
        if (!hasColleague) {
          sendUnsent(); // the line returns while the user is asked
          await aMoment();
        }
        for (const title of titles) wanted.delete(title);
        discard();
      },
      () => (isDead = !isDead),
      sendUnsent,
      () => {
        // Changes the server's row directly, without a request, so the list learns of it only from
        // a later answer.
        const row = [...stored.values()][random(stored.size)];
        if (hasColleague && row) row.title = `Theirs ${count++}`;
      },
      () => void (hasColleague && members.load().catch(() => undefined)),
    ];
    for (let step = 0; step < 20; step += 1) {
      // Loads and edits are not waited for, so they can overlap with the steps that follow.
      await events[random(events.length)]();
      if (random(2)) await aMoment();
    }

    // From here the fault is 5, so each request is answered at once.
    isDead = isFaulty = false;
    for (let turn = 0; turn < 5; turn += 1) {
      await members.savedRecords();
      await aMoment();
      sendUnsent();
    }
    // A colleague's latest title may not have reached the list yet, so with a colleague only the
    // ids are compared.
    const titles = (rows: Iterable<object>) =>
      [...(rows as Iterable<Member>)].map(({ id, title }) => (hasColleague ? id : `${id} ${title}`));
    // A row whose deletion was answered too late is listed until the next load.
    expect(titles(members.records)).toEqual(expect.arrayContaining(titles(stored.values())));
    await members.load();
    // Nothing may be waiting, unsent or undone once the list has been loaded afresh.
    expect([isUnsentWaiting(), members.unsent, undone]).toEqual([false, [], []]);
  },
);
