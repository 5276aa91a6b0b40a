import { date, text } from "../../../base/records/fields";
import { LocalStorage } from "../../../base/records/LocalStorage";
import { record } from "../../../base/records/record";
import type { Membership } from "../../controllers/chatEvents";

/** What one user has written into a channel for one company, and not sent. It outlasts the page and a sign-out. */
export class Draft extends record(
  {
    draftId: text(""),
    body: text(""),
    /** When this text was first sent. The server knows by that whether it has the message already. */
    createdAt: date(),
  },
  { id: "draftId" },
) {
  /** The one that the device keeps, or an empty one. */
  static of({ tenantId, userId, channelId }: Membership): Draft {
    const draftId = `${tenantId} ${userId} ${channelId}`;
    const draft = new Draft({ draftId });
    draft.load(storage.find(draftId) ?? {});
    return draft;
  }

  keep(body: string, createdAt: Date | null = null): Promise<void> {
    this.set({ body, createdAt });
    return body ? storage.update(this) : storage.erase(this);
  }

  /** Another text may have been begun while this one was sent, in the next window or in another tab: that one stays. */
  async forget(): Promise<void> {
    const isLatest = storage.find(this.draftId)?.body === this.body;
    this.set({ body: "", createdAt: null });
    if (isLatest) await storage.erase(this);
  }
}

const storage = new LocalStorage<Draft>("ChatDrafts", { hold: 300 });
