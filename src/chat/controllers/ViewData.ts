import { when } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { ensureStoresLoaded } from "../../base/records/ensureStoresLoaded";
import { Account } from "../../core/session/Account";
import { TaskEventTypes } from "../../data/taskEvents/TaskEventTypes";
import { ChatViewModel } from "../bridges/ChatViewModel";
import type { ChatService } from "../services/ChatService";
import type { Viewport } from "./ChatController";

/** The records of the chat's windows: made for the first that needs them, freed after the last. */
export class ViewData {
  #held: { chat: ChatViewModel; lifetime: AbortController } | undefined;
  #users = 0;

  constructor(
    readonly service: ChatService,
    readonly viewport: Viewport,
  ) {}

  get isUsable(): boolean {
    const { chatAvailable, isOnline } = this.viewport.model;
    return Boolean(chatAvailable) && isOnline;
  }

  /** Keeps the records until the work has ended. */
  async use(work: (chat: ChatViewModel) => Promise<unknown>): Promise<void> {
    this.#users += 1;
    try {
      await Account.ensureLogin();
      if (!TaskEventTypes.isLoaded) await this.masked(() => ensureStoresLoaded(TaskEventTypes));
      if (this.isUsable) await work(this.#ensureViewModel());
    } finally {
      this.#users -= 1;
      if (!this.#users) this.#free();
    }
  }

  /** Masks the viewport during the work. Requests wait while the chat is unavailable; the mask doesn't. */
  async masked<T>(work: () => Promise<T>): Promise<T> {
    const unavailable = when(() => !this.viewport.model.chatAvailable);
    const givenUp = unavailable.then<T>(() => Promise.reject());
    givenUp.catch(() => undefined);
    try {
      return await this.viewport.underMask(() => Promise.race([work(), givenUp]));
    } finally {
      unavailable.cancel();
    }
  }

  #ensureViewModel(): ChatViewModel {
    if (this.#held) return this.#held.chat;
    const lifetime = new AbortController();
    const chat = new ChatViewModel(this.service, this.viewport.model, lifetime.signal);
    this.#held = { chat, lifetime };
    chat.identityApi.loadPartners().catch(reportFailure);
    return chat;
  }

  #free(): void {
    this.#held?.lifetime.abort();
    this.#held = undefined;
  }
}
