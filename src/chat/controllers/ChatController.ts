import { reportFailure } from "../../base/events/reportFailure";
import { app } from "../../core/app";
import type { ViewportModel } from "../../core/ViewportModel";
import type { AnyController } from "../../ui/screens";
import { ViewBridge } from "../bridges/ViewBridge";
import type { ChatForm } from "../screens";
import { ChatService } from "../services/ChatService";
import { ChatSupervisor } from "../services/ChatSupervisor";
import { ServiceManager } from "../services/ServiceManager";
import type { ChatPart, EditorPart } from "./ChatPart";
import "./chatEvents";

/** The controller that the chat's windows hang under. */
export type Viewport = AnyController & { readonly model: ViewportModel };

interface Parts {
  chat: ChatPart;
  editor: EditorPart;
}

/** Ties the chat to the application: the viewport's flags, and the events by which the chat is reached. */
export class ChatController {
  readonly service = ServiceManager.get(ChatService);
  readonly supervisor = ServiceManager.get(ChatSupervisor);
  #parts: Parts | undefined;

  constructor(readonly viewport: Viewport) {
    const { ended } = viewport;
    new ViewBridge(this.supervisor, ended).bindViewModel(viewport.model, {
      unreadMessages: "unreadMessages",
      chatAvailable: "chatAvailable",
      videoCallAvailable: "videoCallAvailable",
      didJoinUserHubGroups: "chatIsReady",
    });

    const { events } = this.service;
    events.on("vexo_channel_created", (channelId) => void app.fire("vexo_open_chat", { channelId }), ended);
    events.on(
      "vexo_form_channel_created",
      (...ids) => void app.fire("vexo_form_channel_created", ...ids),
      ended,
    );

    app.on("openformchat", (form, messageId) => this.openFormChat(form, messageId), ended);
    app.on("vexo_open_chat", (options) => this.#use(({ chat }) => chat.onOpenChat(options)), ended);
    app.on(
      "vexo_create_chat_channel",
      (type) => this.#use(({ editor }) => editor.onCreateChannel(type)),
      ended,
    );
    app.on(
      "vexo_chat_create_topic_channel",
      (topics, readers) => this.#use(({ editor }) => editor.createTopicChannel([topics].flat(), readers)),
      ended,
    );
  }

  /** Opens the latest channel about a document, or offers to create the first. */
  openFormChat({ formId, chatChannels, partnerNames }: ChatForm, highlightMessageId?: string): void {
    const channelId = chatChannels.at(-1);
    if (channelId) app.fire("vexo_open_chat", { channelId, highlightMessageId });
    else app.fire("vexo_chat_create_topic_channel", { topicId: formId, topicType: "form" }, partnerNames);
  }

  /** What only windows need loads with the first of them. Nothing opens while the chat can't be used. */
  #use(work: (parts: Parts) => Promise<unknown>): void {
    const { chatAvailable, isOnline } = this.viewport.model;
    if (!chatAvailable || !isOnline) return;
    this.supervisor.connectSignal().catch(reportFailure); // it may have given up earlier
    this.#getParts().then(work).catch(reportFailure);
  }

  async #getParts(): Promise<Parts> {
    const [{ ViewData }, { ChatPart, EditorPart }] = await Promise.all([
      import("./ViewData"),
      import("./ChatPart"),
    ]);
    if (!this.#parts) {
      const viewData = new ViewData(this.service, this.viewport);
      this.#parts = { chat: new ChatPart(viewData), editor: new EditorPart(viewData) };
    }
    return this.#parts;
  }
}
