import { clock } from "../../base/dates/clock";
import { Collection, type LoadOptions } from "../../base/records/Collection";
import { compareTexts } from "../../base/text/compareTexts";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { apiStorage } from "../apiStorage";
import { Notification } from "./Notification";

/** Milliseconds between two questions for news. */
const POLL_INTERVAL = 300_000;
/** The collection loads no more once it holds that many. */
const MOST_KEPT = 1000;

/** Notices from the server, the latest first. From the first load on, the collection keeps itself up to date. */
class NotificationsCollection extends Collection<Notification> {
  #isPolling = false;

  constructor() {
    super(Notification, {
      id: "Notifications",
      storage: apiStorage("notification/"),
      // An id begins with the time when it was made, in letters and digits that are no number to be read.
      sort: [{ by: "notificationId", compare: compareTexts, descending: true }],
      filter: ({ deleted }) => !deleted,
    });
  }

  override load(options?: LoadOptions): Promise<readonly Notification[]> {
    if (!this.#isPolling) this.#pollLater();
    return super.load(options);
  }

  #pollLater(): void {
    this.#isPolling = true;
    clock.setTimeout(() => {
      this.#pollLater();
      void this.loadNews();
    }, POLL_INTERVAL);
  }

  /** Asks for what has changed since the last answer. */
  async loadNews(): Promise<void> {
    if (!Account.isLoggedIn() || this.shown.length >= MOST_KEPT) return;
    const latest = this.records.reduce(
      (time, { lastChange = "" }) => (lastChange > time ? lastChange : time),
      "",
    );
    const outdated = this.records.filter(({ deleted, lastChange = "" }) => deleted && lastChange < latest);
    this.remove(outdated, "load");
    const params = latest ? { timestamp: latest } : {};
    await this.load({ add: true, silent: true, params }).catch(() => undefined); // the next question covers it
  }
}

export const Notifications = new NotificationsCollection();

// Notifications are for one user in one company.
app.on("login", () => Notifications.reset());
app.on("logout", () => Notifications.reset());
