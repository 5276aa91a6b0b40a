import { observable, runInAction } from "mobx";
import { Delay } from "../dates/Delay";

/** As long as answers come, there is a line. It is given up after so many milliseconds without one. */
const GRACE = 500;

const awaited = observable.set<AbortController>([], { deep: false });
const grace = new Delay();
/** Those whose user waits no longer. What is begun afterwards is none of them. */
let givenUp: AbortController[] = [];

/** All requests whose answers are awaited, whoever has sent them. */
export const awaitedRequests = {
  get isAny(): boolean {
    return awaited.size > 0;
  },

  /**
   * Takes the line away from them, for a user who waits no longer. They fail as on a lost line, but without a notice:
   * whatever can wait for the server goes on by itself when it answers again.
   */
  breakOff(): void {
    givenUp = [...awaited];
    abortAfterGrace();
  },

  /** Runs a request, which ends when the signal is aborted: by `breakOff`, or by whoever has sent it. */
  async run<T>(request: (signal: AbortSignal) => Promise<T>, until?: AbortSignal): Promise<T> {
    const line = new AbortController();
    runInAction(() => awaited.add(line));
    try {
      return await request(until ? AbortSignal.any([until, line.signal]) : line.signal);
    } finally {
      runInAction(() => awaited.delete(line));
      if (grace.isPending) abortAfterGrace();
    }
  },
};

function abortAfterGrace(): void {
  grace.start(() => {
    for (const request of givenUp) request.abort();
  }, GRACE);
}
