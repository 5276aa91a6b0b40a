import { clock } from "../../../base/dates/clock";
import { int, text } from "../../../base/records/fields";
import { LocalStorage } from "../../../base/records/LocalStorage";
import { record } from "../../../base/records/record";
import type { Membership } from "../../controllers/chatEvents";

/** What one user has written into a channel for one company, and not sent. It outlasts the page and a sign-out. */
export class Draft extends record(
  {
    draftId: text(""),
    body: text(""),
    /** What it was sent as. The server knows by that whether it has the message already, also when the text has changed. */
    copyId: text(),
    /** When the latest attempt to send it began, in milliseconds. */
    sentAt: int(0),
  },
  { id: "draftId" },
) {
  /** The one that the device keeps, or an empty one. */
  static of({ tenantId, userId, channelId }: Membership): Draft {
    const draftId = `${tenantId} ${userId} ${channelId}`;
    const draft = new Draft({ draftId });
    draft.load(storage.find(draftId) ?? {});
    shown.set(draftId, draft);
    return draft;
  }

  /** A text that was sent in vain is the same message until nothing is left of it. */
  keep(body: string): Promise<void> {
    this.set({ body, copyId: body ? this.copyId : undefined });
    return body ? storage.update(this) : storage.erase(this);
  }

  /** To be called before each attempt to send it. */
  noteAttempt(): Promise<void> {
    this.set({
      copyId: this.copyId ?? crypto.randomUUID(),
      sentAt: Math.max(clock.now(), this.sentAt + 1),
    });
    return this.keep(this.body);
  }

  /** Whether a message is all of it, or what comes before another line. */
  startsWith(message: string): boolean {
    return `${this.body}\n`.startsWith(`${message}\n`);
  }

  /**
   * Lets go of what was stored as a message. What was begun while that was sent stays, also in the next window or in
   * another tab.
   */
  async forget(message = this.body): Promise<void> {
    const isLatest = storage.find(this.draftId)?.body === this.body;
    const rest = this.startsWith(message) ? this.body.slice(message.length + 1) : this.body;
    this.set({ body: rest, copyId: undefined });
    if (isLatest) await (rest ? storage.update(this) : storage.erase(this));
  }
}

const storage = new LocalStorage<Draft>("ChatDrafts", { hold: 300 });
/** What this page shows of each channel's draft, by its id. */
const shown = new Map<unknown, Draft>();

// Another tab has sent the same text.
storage.followRemovals(({ draftId, body, copyId }) => {
  const draft = shown.get(draftId);
  if (draft && copyId && draft.body.trim() === body) draft.set({ body: "", copyId: undefined });
});
