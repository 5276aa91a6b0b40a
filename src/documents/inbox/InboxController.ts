import { reaction, when } from "mobx";
import { app } from "../../core/app";
import { Request } from "../../core/requests/Request";
import { untilAnswered } from "../../core/requests/untilAnswered";
import { Account } from "../../core/session/Account";
import { FormService } from "../../data/documents/FormService";
import type { Notification } from "../../data/notifications/Notification";
import { Notifications } from "../../data/notifications/Notifications";
import { pageSize } from "../../ui/pageSize";
import { type AnyController, ViewController } from "../../ui/screens";
import type { NotificationTarget } from "../screens";

export interface InboxInputs {
  goto(target: NotificationTarget): void;
  hide(): void;
}

/** Up to this width of the page, the inbox covers all of it. */
const COVERED_WIDTH = 768;

/** Lists the user's notifications, marks them read and dismisses them. */
export class InboxController extends ViewController<InboxInputs> {
  constructor(inputs: InboxInputs, parent?: AnyController) {
    super(inputs, parent);
    this.whenEnded(app.on("login", () => this.#load()));
    if (!Notifications.isLoaded && Account.isLoggedIn()) this.#load();
    reaction(
      () => this.inherited("isInboxShown"),
      (isShown) => void (isShown && Notifications.loadNews()),
      { signal: this.ended },
    );
  }

  async markRead(notification: Notification): Promise<void> {
    if (notification.status) return;
    await Request.send("POST", `${pathOf(notification)}/status/1`);
    notification.load({ status: 1 });
  }

  showDocuments({ formIds }: Notification): void {
    this.inputs.goto({ targetType: "form", formIds });
    if (pageSize.width <= COVERED_WIDTH) this.inputs.hide();
  }

  /** Not every server names the message's channel. It is probably the document's latest then. */
  async showChatMessage({ formIds: [formId], messageId, channelId }: Notification): Promise<void> {
    const open = async () =>
      channelId
        ? app.fire("vexo_open_chat", { channelId, highlightMessageId: messageId })
        : app.fire("openformchat", await FormService.getView(formId), messageId);
    if (await this.attempt(open)) this.inputs.hide();
  }

  /** Those that the server doesn't dismiss stay listed. */
  async dismiss(notifications: readonly Notification[]): Promise<void> {
    const requests = notifications.map((each) => ({ method: "DELETE", url: pathOf(each) }) as const);
    const outcomes = await this.underMask(() => Request.batch(requests));
    const dismissed = notifications.filter((_, index) => outcomes[index].status === "fulfilled");
    Notifications.remove(dismissed, "commit");
  }

  /**
   * Once there is a line, unless the session has expired until then. A sign-in takes its course first: it empties what
   * was loaded before.
   */
  #load(): void {
    when(
      () => Boolean(this.inherited("isOnline")) && !this.inherited("userUpdates"),
      () => void (Account.isLoggedIn() && untilAnswered(() => Notifications.load(), this.ended)),
      { signal: this.ended },
    );
  }
}

function pathOf({ notificationId = "" }: Notification): string {
  return `notification/${encodeURIComponent(notificationId)}`;
}
