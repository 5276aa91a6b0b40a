/*
 * Turns what the chat's windows and the rest of the application ask for into windows, requests and
 * new channels. Opening the chat and creating channels run inside `use` of the shared `ViewData`,
 * which ensures a login, checks that the chat is usable and lends the view model; `masked` covers
 * single requests within that. The view model is freed once no work is left, so work must return a
 * promise that lasts as long as it needs the records.
 */
import { raise } from "../../base/events/raise";
import { reportFailure } from "../../base/events/reportFailure";
import { html } from "../../base/text/html";
import type { ChannelType, TopicReference } from "../../base/transfer/chatProtocol";
import { app } from "../../core/app";
import { FormService } from "../../data/documents/FormService";
import { UI } from "../../ui/UI";
import type { ChatViewModel } from "../bridges/ChatViewModel";
import type { OpenChatOptions } from "../screens";
import type { Target } from "../state/ChatPaths";
import type { Membership } from "./chatEvents";
import type { ViewData } from "./ViewData";

/** Opens the chat window, and does what its conversations ask for. */
export class ChatPart {
  constructor(readonly viewData: ViewData) {
    const { ended } = viewData.viewport;
    // Nobody awaits an event handler, so each promise is caught here; otherwise a failure would
    // end as an unhandled rejection.
    app.on("vexo_join_user_to_channel", (membership) => this.join(membership).catch(reportFailure), ended);
    app.on(
      "vexo_unjoin_user_from_channel",
      (membership) => this.leave(membership).catch(reportFailure),
      ended,
    );
    app.on("vexo_chat_open_topic_event", (topic) => this.openTopic(topic).catch(reportFailure), ended);
    app.on("vexo_chat_videocall_start", (...channel) => this.channelCall(...channel), ended);
  }

  /** Resolves when the window has closed, or when none opens. */
  onOpenChat({ channelId, highlightMessageId, defaultTarget }: OpenChatOptions = {}): Promise<void> {
    const { viewData } = this;
    const { service } = viewData;
    return viewData.use(async (chat) => {
      // Cleared first, so that opening without a message doesn't keep the highlight of an earlier
      // one.
      service.highlightedMessage = undefined;
      if (!channelId) return this.#doOpenChat(chat, defaultTarget);
      // Of a channel that the user only looks into, no news have arrived.
      const force = !chat.userChannelStore.find(channelId)?.isChannelMember;
      // A channel missing from the store gives `!undefined`, so it is forced too; only a known
      // membership leaves `force` false. If the chat becomes unavailable during the request,
      // `masked` rejects and no window opens.
      const userChannel = await viewData.masked(() => chat.channelApi.getUserChannel({ channelId, force }));
      if (!userChannel) return;
      if (highlightMessageId) {
        service.highlightedMessage = highlightMessageId;
        // Not awaited, so the window needn't wait for older messages, and a failure to load them
        // is reported without keeping it shut.
        service.loadBackTo(channelId, highlightMessageId).catch(reportFailure);
      }
      // For a named channel its own type becomes the target, and `defaultTarget` goes unused.
      await this.#doOpenChat(chat, userChannel.channel?.type, channelId);
    });
  }

  async join({ channelId, tenantId, userId }: Membership): Promise<void> {
    if (await UI.confirm("Join channel", "Are you sure you want to join the channel?"))
      await this.viewData.service.joinUserToChannel(channelId, tenantId, userId);
  }

  async leave({ channelId, tenantId, userId }: Membership): Promise<void> {
    if (await UI.confirmWarning("Leave channel", "Are you sure you want to leave the channel?"))
      await this.viewData.service.unjoinUserFromChannel(channelId, tenantId, userId);
  }

  /** Opens the document that a channel is about, unless it is open. */
  async openTopic({ topicId, topicType }: TopicReference): Promise<void> {
    // The type is tested first: a topic that isn't a form ends here, before `mayLeavePortal` is
    // asked.
    if (topicType !== "form" || !(await this.viewData.viewport.model.mayLeavePortal())) return;
    await this.viewData.viewport.underMask(async () => {
      const { formController } = await import("../../forms/runtime/FormController");
      if (formController.form?.formId !== topicId) app.fire("openform", await FormService.getView(topicId));
    });
  }

  /** Opens the window of a call, unless one lives already. */
  channelCall(channelId: string, title: string): void {
    const { service, viewport } = this.viewData;
    const { videoCallAvailable, isOnline, isActiveVideoCall } = viewport.model;
    // All four conditions are read at the moment of the event; if one fails, the request is
    // dropped silently, not kept for later.
    if (service.isAllowedForVideoCall(channelId) && videoCallAvailable && isOnline && !isActiveVideoCall)
      void viewport.open("vexo-videocall", { channelId, title });
  }

  async #doOpenChat(chat: ChatViewModel, target?: Target, channelId?: string): Promise<void> {
    // `use` has checked this already, but the request for the channel was awaited since, and the
    // chat may have gone offline meanwhile.
    if (!this.viewData.isUsable) return;
    chat.service.updateChannelSelection(target, channelId);
    // No event reports a lost right to a document, and so to its channels.
    chat.service.loadUserChannels().catch(reportFailure);
    // Awaited until the window closes: this keeps the work in `use` running, and thereby the view
    // model that the window was given.
    await this.viewData.viewport.open("vexo-chat", { chat });
  }
}

/** Creates channels: those between people in the wizard, those about a topic after a question. */
export class EditorPart {
  constructor(readonly viewData: ViewData) {}

  onCreateChannel(type: ChannelType): Promise<void> {
    return this.viewData.use((chat) => {
      const channel = chat.channelApi.createChannelStarter(type);
      return this.viewData.viewport.open("vexo-chat-editor-create", { chat, channel });
    });
  }

  async createTopicChannel(
    topics: readonly Partial<TopicReference>[],
    readers: readonly string[] = [],
  ): Promise<void> {
    // With readers "North" and "South" the question gains a line naming "North, South"; without
    // readers it stays plain.
    const warning = readers.length ? html`<br>It can also be read at <b>${readers.join(", ")}</b>.` : "";
    const question = `Are you sure you want to create a chat channel?${warning}`;
    if (!(await UI.confirm("Create chat channel", question))) return;
    // One incomplete topic stops the whole creation: `{ topicId: "7" }` has no type, so nothing is
    // sent, even if the other topics are complete.
    if (topics.some(({ topicId, topicType }) => !topicId || !topicType))
      return raise({ msg: "Can't create topic channel: data is malformed" });
    await this.viewData.use(async ({ channelApi }) => {
      const starter = channelApi.createChannelStarter("topic", topics);
      const channel = await this.viewData.masked(() => channelApi.createChannel(starter));
      if (!channel.channelId) raise({ msg: "Error during channel creation" });
    });
  }
}
