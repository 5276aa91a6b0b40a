import { clock } from "../../base/dates/clock";
import { Collection } from "../../base/records/Collection";
import type { Entity } from "../../base/records/Entity";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { apiStorage } from "../apiStorage";
import { FormQuery } from "./FormQuery";

/** Milliseconds between two countings of the documents that the filters match. */
const COUNT_INTERVAL = 960_000;

/** The user's saved filters. They are saved one by one, when the user says so. */
class FormFiltersCollection extends Collection<FormQuery> {
  #isCounting = false;

  constructor() {
    super(FormQuery, {
      id: "FormFilters",
      storage: apiStorage("userfilter/", { root: "children" }),
      sort: [{ by: "index" }],
    });
    this.events.on("load", (success) => {
      if (success) this.#startCounting();
    });
  }

  /** Loads how many documents each filter matches. A failure leaves the numbers as they are. */
  async loadCounts(): Promise<void> {
    if (!this.records.length || !Account.isLoggedIn()) return;
    const request = { url: "userfilter/count/", silentRefresh: true };
    const counts = await Request.get<Record<string, unknown>>(request).catch(() => undefined);
    if (counts) this.batch(() => setCounts(this.records, counts));
  }

  /** A load brings no counts, or old ones: each is followed by a counting. */
  #startCounting(): void {
    void this.loadCounts();
    if (!this.#isCounting) this.#countLater();
  }

  #countLater(): void {
    this.#isCounting = true;
    clock.setTimeout(() => {
      void this.loadCounts();
      this.#countLater();
    }, COUNT_INTERVAL);
  }
}

export const FormFilters = new FormFiltersCollection();

/** The server's numbers are no changes of the user's: there is nothing to save. */
function setCounts(filters: readonly Entity[], counts: Record<string, unknown>): void {
  for (const filter of filters) {
    const id = filter.getId();
    const count = id === undefined ? undefined : counts[id];
    if (id !== undefined) filter.load({ count: typeof count === "number" ? count : null });
    setCounts(filter.get("children") as Entity[], counts);
  }
}
