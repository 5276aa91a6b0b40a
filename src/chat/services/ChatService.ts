import { action, observable, reaction, runInAction } from "mobx";
import { Delay } from "../../base/dates/Delay";
import { Emitter } from "../../base/events/Emitter";
import { reportFailure } from "../../base/events/reportFailure";
import { TaskRunner } from "../../base/events/TaskRunner";
import {
  type AuthoredMessage,
  type ChannelType,
  type ChatChannel,
  type ChatMessage,
  type ChatPartner,
  type ChatRole,
  type ChatUser,
  type ChatUserChannel,
  canReadMessages,
  type NewChannel,
  type TopicReference,
} from "../../base/transfer/chatProtocol";
import { Account } from "../../core/session/Account";
import { type ChannelEntry, isLater, isUnread, processRawUserChannel } from "../state/ChannelEntry";
import type { ChannelList, Target } from "../state/ChatPaths";
import type { ChatState } from "../state/ChatState";
import { changeEntry, keepMessages, moveReadMarker } from "../state/chatChanges";
import { type ChannelQuery, type ChatAjax, isForbidden, isNotFound, type OutgoingMessage } from "./ChatAjax";
import type { ChatFacade } from "./ChatFacade";
import { followHub } from "./followHub";
import { StatefulService } from "./StatefulService";
import { uneven } from "./uneven";
import { WatchedValue } from "./WatchedValue";

/** A channel that is to be created. */
export interface ChannelData extends Pick<NewChannel, "title" | "summary" | "imageUrl"> {
  type: ChannelType;
  users?: readonly ChatUser[];
  roles?: readonly ChatRole[];
  topics?: readonly TopicReference[];
  /** Names what is created: sent again after a lost answer, it is the same channel, also when it has changed. */
  once?: string;
}

interface ServiceEvents {
  /** This user has created a channel. */
  vexo_channel_created: [channelId: string];
  vexo_form_channel_created: [formId: string, channelId: string];
  vexo_event_channel_created: [taskEventId: string, channelId: string];
}

const CHANNELS_PER_PAGE = 100;
/** Beyond the first page of channels, so many with unread messages are loaded. */
const MOST_UNREAD = 1000;
const MESSAGES_PER_PAGE = 40;
/** Where a certain message is looked for, and nobody scrolls. */
const MOST_MESSAGES_PER_PAGE = 1000;
/** About so many milliseconds later, the list of channels is requested again that failed to load when the hub was back. */
const CATCH_UP_AGAIN = 30_000;

/**
 * Turns the server's answers and the hub's events into the chat's state. Requests wait until the chat is available;
 * when another user or company takes over, those that wait or run fail without a reason.
 */
export class ChatService extends StatefulService {
  readonly events = new Emitter<ServiceEvents>();
  /** The message that the chat was last opened on. */
  @observable accessor highlightedMessage: string | undefined;
  /** The channels whose messages failed to load at the last attempt. */
  readonly failedChannels = observable.set<string>();
  /** By channel, the message after which others may be missing. Without one, any may be. */
  readonly #gaps = observable.map<string, ChatMessage | undefined>({}, { deep: false });
  /** Where the next page begins, of each list that has one. */
  readonly #nextPages = new Map<ChannelList, number>();
  /** The channels whose read marker the server has not heard of. */
  readonly #unheardMarkers = new Set<string>();
  /** The channels of which the first message is there. */
  readonly #wholeChannels = observable.set<string>();
  /** The channels that are loaded as far back as a certain message. */
  readonly #searches = observable.set<{ channelId: string }>([], { deep: false });
  readonly #channelLoads = observable.set<{ list?: ChannelList }>([], { deep: false });
  readonly #isLoadingChannel = new WatchedValue(() => this.#channelLoads.size > 0);
  readonly #chatAvailable = this.watch("chatAvailable");
  readonly #nextCatchUp = new Delay();
  #tasks = new TaskRunner();

  constructor(state?: ChatState, api?: ChatFacade) {
    super(state, api);
    followHub(this);
    this.changes.on("messages.add", ({ channelId }) => this.#bringInChannel(channelId).catch(reportFailure));
    this.state.events.on("vexo_cache_initialised", () => this.#startOver());
    this.watch("selected.targetType").onChange((target) => this.#loadTarget(target));
    reaction(
      () => this.#readableSelection,
      () => this.#loadSelection(),
    );
    this.watch("chatIsReady").onChange((isReady) => {
      const conversations = this.state.getItem("userChannels").filter((entry) => entry.areMessagesLoaded);
      for (const entry of conversations) this.#noteGap(entry);
      if (isReady) this.#catchUp();
    });
  }

  /** Without a target, the selected one stays; without a channel, none is selected. */
  updateChannelSelection(target?: Target, channelId?: string): void {
    this.state.doOperation((operation) => {
      if (target) operation.setItem("selected.targetType", target);
      if (channelId) operation.setItem("selected.channelId", channelId);
      else operation.removeItem("selected.channelId");
    });
    // A list that failed to load must not pass for an empty one as long as the page lives.
    this.#loadTarget(this.state.getItem("selected.targetType"));
  }

  /** Loads a page of channels, and returns all that the state holds then. */
  loadUserChannels(options: ChannelQuery = {}, reset = false): Promise<ChannelEntry[]> {
    const { type, skip = 0, take, unreadOnly = false } = options;
    const query = { type, skip, take: take || CHANNELS_PER_PAGE, unreadOnly };
    const list = listOf(type);
    return this.#task(["loadUserChannels", query, reset], async () => {
      if (reset) this.state.removeItem("userChannels");
      await this.#loadingChannels(skip ? undefined : list, async () => {
        const { channels } = await this.#ask((ajax) => ajax.loadUserChannels(query));
        const isLast = channels.length < query.take;
        const unread = list === "feed" && !isLast ? await this.#loadUnread() : [];
        this.#keepChannels([...channels, ...unread]);
        if (isLast) this.#nextPages.delete(list);
        else this.#nextPages.set(list, skip + channels.length);
        this.state.setItem(`channels.${list}.loaded`, true);
        if (!type && !skip && !unreadOnly && isLast) this.#checkAllBut(channels);
      });
      return this.state.getItem("userChannels");
    });
  }

  /** Loads the page of a list after those that are there, until the last one is. */
  async loadNextChannels(type: ChannelType): Promise<void> {
    const skip = this.#nextPages.get(type);
    if (skip) await this.loadUserChannels({ type, skip });
  }

  /** The entry that the state holds, unless `force` is set or there is none. */
  getUserChannel({
    channelId,
    force = false,
  }: {
    channelId: string;
    force?: boolean;
  }): Promise<ChannelEntry> {
    return this.#task(["getUserChannel", channelId, force], async () => {
      await this.#chatAvailable.waitFor(true, this.state.dropped);
      const held = force ? undefined : this.#entry(channelId);
      if (held) return held;
      return this.#loadingChannels(undefined, async () =>
        this.addUserChannelToState(await this.#askAbout(channelId, (ajax) => ajax.getUserChannel(channelId))),
      );
    });
  }

  addUserChannelToState(sent: ChatUserChannel): ChannelEntry {
    this.#keepChannels([sent]);
    const entry = this.#entry(sent.channel.channelId);
    if (!entry) throw new Error("The server has sent a channel that can't be read.");
    return entry;
  }

  /** Forgets a channel with its messages, if the user has lost the right to read it. */
  async dropIfLost(channelId: string): Promise<void> {
    if (!this.#entry(channelId) || !(await this.#ask((ajax) => ajax.isRefused(channelId)))) return;
    this.#gaps.delete(channelId);
    this.#wholeChannels.delete(channelId);
    this.state.doOperation((operation) => {
      operation.removeItem("userChannels", channelId);
      for (const message of operation.getItem("messages"))
        if (message.channelId === channelId) operation.removeItem("messages", message.messageId);
    });
  }

  async createChannel(data: ChannelData): Promise<ChatChannel> {
    await this.#ensureLogin();
    const { channel } = this.addUserChannelToState(await this.#ask((ajax) => requestChannel(ajax, data)));
    this.events.fire("vexo_channel_created", channel.channelId);
    this.announceTopics(channel);
    return channel;
  }

  announceTopics({ type, topics = [], channelId }: ChatChannel): void {
    if (type !== "topic") return;
    for (const { topicType, topicId } of topics) {
      if (topicType === "form") this.events.fire("vexo_form_channel_created", topicId, channelId);
      if (topicType === "taskEvent") this.events.fire("vexo_event_channel_created", topicId, channelId);
    }
  }

  joinUserToChannel(channelId: string, tenantId: string, userId: string): Promise<ChannelEntry> {
    return this.#changeMembership(channelId, (ajax) => ajax.joinUserToChannel(channelId, tenantId, userId));
  }

  unjoinUserFromChannel(channelId: string, tenantId: string, userId: string): Promise<ChannelEntry> {
    return this.#changeMembership(channelId, (ajax) =>
      ajax.unjoinUserFromChannel(channelId, tenantId, userId),
    );
  }

  joinRoleToChannel(channelId: string, tenantId: string, roleId: string): Promise<ChannelEntry> {
    return this.#changeMembership(channelId, (ajax) => ajax.joinRoleToChannel(channelId, tenantId, roleId));
  }

  unjoinRoleFromChannel(channelId: string, tenantId: string, roleId: string): Promise<ChannelEntry> {
    return this.#changeMembership(channelId, (ajax) =>
      ajax.unjoinRoleFromChannel(channelId, tenantId, roleId),
    );
  }

  isAllowedForVideoCall(channelId: string): boolean {
    const entry = this.#entry(channelId);
    return Boolean(entry?.isChannelMember && entry.access.canVideoCall);
  }

  /** Loads the newest messages before `start`. Of a channel that may not be read, it loads nothing. */
  loadChannelMessages(
    channelId: string,
    start?: Date,
    skip = 0,
    take = MESSAGES_PER_PAGE,
  ): Promise<ChatMessage[]> {
    return this.#task(["loadChannelMessages", channelId, start, skip, take], async () => {
      if (!canReadMessages(this.#entry(channelId)?.access.permission)) return [];
      this.failedChannels.delete(channelId);
      try {
        const page = await this.#askAbout(channelId, (ajax) =>
          ajax.loadChannelMessages(channelId, start, skip, take),
        );
        this.state.doOperation((operation) => {
          keepMessages(operation, channelId, page.messages, page.users ?? []);
          if (!start && !skip && page.messages.length < Math.min(take, MESSAGES_PER_PAGE))
            this.#wholeChannels.add(channelId);
        });
        return page.messages;
      } catch (error) {
        if (error) this.failedChannels.add(channelId);
        throw error;
      }
    });
  }

  /** Whether the first message of a channel is there, and every later one. */
  isWhole(channelId: string): boolean {
    return this.#wholeChannels.has(channelId);
  }

  /** Whether older messages are being loaded that the user is about to be shown. */
  isSearching(channelId: string): boolean {
    return [...this.#searches].some((search) => search.channelId === channelId);
  }

  /** Whether messages are being loaded that belong before some of those that are there. */
  isFillingGap(channelId: string): boolean {
    return Boolean(this.state.getItem("chatIsReady")) && this.#gaps.has(channelId);
  }

  /** Loads the messages before those that are there. Returns whether there were any. */
  async loadOlderMessages(channelId: string, take?: number): Promise<boolean> {
    const own = this.#messagesOf(channelId);
    if (!own.length || this.isWhole(channelId)) return false;
    const times = own.map(({ createdAt }) => Date.parse(createdAt));
    const oldest = times.reduce((first, time) => Math.min(first, time));
    // A request names whole seconds. What is there of the last one is skipped.
    const start = Math.ceil(oldest / 1000) * 1000;
    const skip = times.filter((time) => time < start).length;
    const page = await this.loadChannelMessages(channelId, new Date(start), skip, take);
    const hasOlder = page.some(({ createdAt }) => Date.parse(createdAt) < oldest);
    if (!hasOlder) runInAction(() => this.#wholeChannels.add(channelId));
    return hasOlder;
  }

  /** Loads the messages that a conversation opens with: those since the user last read it, or to newcomers the newest. */
  async loadNews(channelId: string): Promise<void> {
    const { readMessageId = channelId } = this.#entry(channelId) ?? {};
    if (readMessageId === channelId) await this.loadChannelMessages(channelId);
    else await this.loadBackTo(channelId, readMessageId);
    this.state.doOperation((operation) => changeEntry(operation, channelId, { areMessagesLoaded: true }));
  }

  /** Loads a channel's messages as far back as the one before a given one, or else all. */
  async loadBackTo(channelId: string, messageId: string): Promise<void> {
    const isThere = () => {
      const wanted = this.state.getItem("messages", messageId);
      return this.isWhole(channelId) || this.#messagesOf(channelId).some((other) => isLater(wanted, other));
    };
    if (this.#entry(channelId)?.areMessagesLoaded && isThere()) return;
    const search = { channelId };
    runInAction(() => this.#searches.add(search));
    try {
      if (!this.#entry(channelId)?.areMessagesLoaded) await this.loadChannelMessages(channelId);
      let goesOn = !isThere();
      while (goesOn) goesOn = (await this.loadOlderMessages(channelId, MOST_MESSAGES_PER_PAGE)) && !isThere();
    } finally {
      runInAction(() => this.#searches.delete(search));
    }
  }

  /** Loads the newest messages, and older ones as far back as some were missed. */
  async refreshMessages(channelId: string): Promise<void> {
    let [skip, take] = [0, MESSAGES_PER_PAGE];
    for (;;) {
      const page = await this.loadChannelMessages(channelId, undefined, skip, take);
      const heard = this.#gaps.get(channelId);
      const isClosed = !this.#gaps.has(channelId) || (heard && !isLater(page[0], heard));
      if (isClosed || page.length < MESSAGES_PER_PAGE) break;
      skip += page.length;
      take = MOST_MESSAGES_PER_PAGE;
    }
    if (this.state.getItem("chatIsReady")) runInAction(() => this.#gaps.delete(channelId));
  }

  async sendChatMessage(outgoing: OutgoingMessage): Promise<ChatMessage> {
    await this.#ensureLogin();
    const { channelId } = outgoing;
    const stored = await this.#askAbout(channelId, (ajax) => ajax.sendChatMessage(outgoing)).catch(
      (error) => {
        // The channel says who may write in it by now.
        if (isForbidden(error)) this.getUserChannel({ channelId, force: true }).catch(reportFailure);
        throw error;
      },
    );
    this.keepMessage(stored);
    this.#tellUnheardMarkers();
    return stored.message;
  }

  /** What the user has written, here or in another window, counts as read, unless something before it is unread. */
  keepMessage({ message, user }: AuthoredMessage): void {
    const entry = this.#entry(message.channelId);
    const hadReadAll = !entry || !(isUnread(entry) || this.#gaps.has(entry.channelId));
    this.state.doOperation((operation) => {
      keepMessages(operation, message.channelId, [message], user ? [user] : []);
      if (hadReadAll && message.userId === operation.getItem("currentUserId"))
        moveReadMarker(operation, message.channelId, message.messageId);
    });
  }

  /**
   * Moves the read marker at once. The server is notified when the chat is available. What fails is sent again when the
   * server is back, or has answered in another matter of the reader's.
   */
  async updateLastSeenChatMessage(channelId: string, messageId: string): Promise<void> {
    this.state.doOperation((operation) => moveReadMarker(operation, channelId, messageId));
    this.#unheardMarkers.delete(channelId);
    const { dropped } = this.state;
    try {
      await this.#ask((ajax) => ajax.updateLastSeenChatMessage(channelId, messageId));
    } catch (error) {
      if (!dropped.aborted && !isNotFound(error)) this.#unheardMarkers.add(channelId);
      throw error;
    }
    this.#tellUnheardMarkers();
  }

  /** Unless forced, loads only partners that the user may write to and whose people are not known yet. */
  async getUsersAndRoles(tenantIds: readonly string[], force = false): Promise<void> {
    await this.#chatAvailable.waitFor(true, this.state.dropped);
    const isMissing = (id: string) =>
      this.state.getItem("partners", id)?.canInitiateWith && !this.state.hasItem("usersroles", id);
    const ids = force ? tenantIds : tenantIds.filter(isMissing);
    if (!ids.length) return;
    const { tenants } = await this.#ask((ajax) => ajax.getUsersRoles(ids));
    this.state.setItems("usersroles", tenants);
  }

  /** Never fails: without an answer, returns nothing, and `partnersAreLoaded` stays false. */
  loadPartners(force = false): Promise<ChatPartner[] | undefined> {
    return this.#task(["loadPartners", force], async () => {
      const held = this.state.getItem("partners");
      if (held.length && !force) return held;
      this.state.setItem("partnersAreLoaded", false);
      const answer = await this.#ask((ajax) => ajax.loadPartners()).catch(() => undefined);
      if (!answer) return undefined;
      this.state.doOperation((operation) => {
        operation.setItems("partners", answer.partners);
        operation.setItem("partnersAreLoaded", true);
      });
      return answer.partners;
    });
  }

  /** The unread mark is worked out from the channels that are there. */
  async #loadUnread(): Promise<ChatUserChannel[]> {
    const query = { unreadOnly: true, take: MOST_UNREAD };
    return (await this.#ask((ajax) => ajax.loadUserChannels(query))).channels;
  }

  #entry(channelId: string): ChannelEntry | undefined {
    return this.state.getItem("userChannels", channelId);
  }

  #messagesOf(channelId: string): ChatMessage[] {
    return this.state.getItem("messages").filter((message) => message.channelId === channelId);
  }

  /** The selected channel's id, from the moment that its entry is there and may be read. */
  get #readableSelection(): string | undefined {
    const entry = this.#entry(this.state.getItem("selected.channelId") ?? "");
    return canReadMessages(entry?.access.permission) ? entry?.channelId : undefined;
  }

  #loadSelection(): void {
    const channelId = this.#readableSelection;
    if (channelId && !this.#entry(channelId)?.areMessagesLoaded)
      this.loadNews(channelId).catch(reportFailure);
  }

  #noteGap({ channelId, latestMessage }: ChannelEntry): void {
    if (!this.#gaps.has(channelId)) runInAction(() => this.#gaps.set(channelId, latestMessage));
  }

  /** What was written before the groups were joined has not arrived by itself. */
  #catchUp(): void {
    // Not as the "feed": this request would share a load that began before the join.
    const { dropped } = this.state;
    this.loadUserChannels().catch((error) => {
      if (!dropped.aborted) this.#nextCatchUp.start(() => this.#catchUpAgain(), uneven(CATCH_UP_AGAIN));
      reportFailure(error);
    });
    for (const channelId of this.#gaps.keys()) this.refreshMessages(channelId).catch(reportFailure);
    this.#tellUnheardMarkers();
    this.#loadSelection();
  }

  #tellUnheardMarkers(): void {
    for (const channelId of [...this.#unheardMarkers]) {
      const messageId = this.#entry(channelId)?.readMessageId;
      if (messageId) this.updateLastSeenChatMessage(channelId, messageId).catch(reportFailure);
    }
  }

  #catchUpAgain(): void {
    if (this.state.getItem("chatIsReady")) this.#catchUp();
  }

  /** What the whole list lacks may be lost, or only be looked into. */
  #checkAllBut(listed: readonly ChatUserChannel[]): void {
    const ids = new Set(listed.map(({ channel }) => channel.channelId));
    for (const { channelId } of this.state.getItem("userChannels"))
      if (!ids.has(channelId)) this.dropIfLost(channelId).catch(reportFailure);
  }

  #loadTarget(target: Target): void {
    const type = listOf(target);
    if (!this.state.getItem(`channels.${type}.loaded`) && !this.state.getItem(`channels.${type}.loading`))
      this.loadUserChannels({ type }).catch(reportFailure);
  }

  /** The unread mark needs the channels of all types. */
  @action
  #startOver(): void {
    this.#tasks = new TaskRunner(this.state.dropped);
    this.#nextCatchUp.cancel();
    this.#channelLoads.clear();
    this.failedChannels.clear();
    this.highlightedMessage = undefined;
    this.#gaps.clear();
    this.#nextPages.clear();
    this.#unheardMarkers.clear();
    this.#wholeChannels.clear();
    this.#searches.clear();
    this.#loadTarget("feed");
    this.#loadTarget(this.state.getItem("selected.targetType"));
  }

  /** A message of a channel that is not listed yet brings that channel in. */
  async #bringInChannel(channelId: string): Promise<void> {
    if (this.#entry(channelId)) return;
    await this.#isLoadingChannel.waitFor(false, this.state.dropped);
    await this.getUserChannel({ channelId });
  }

  /** An answer may be older than the entry that it meets, or name messages that have never arrived. */
  #keepChannels(answered: readonly ChatUserChannel[]): void {
    const missed: ChannelEntry[] = [];
    this.state.doOperation((operation) => {
      for (const sent of answered) {
        const held = operation.getItem("userChannels", sent.channel?.channelId ?? "");
        const entry = processRawUserChannel(sent, held, operation.getItem("currentUserId"));
        operation.setItem("userChannels", {
          ...entry,
          readMessageId: held?.readMessageId ?? entry.readMessageId,
        });
        if (held && sent.readMessageId) moveReadMarker(operation, entry.channelId, sent.readMessageId);
        const hasNews =
          entry.latestMessage && (!held?.latestMessage || isLater(entry.latestMessage, held.latestMessage));
        if (held?.areMessagesLoaded && hasNews) missed.push(held);
      }
    });
    for (const entry of missed) {
      this.#noteGap(entry);
      this.refreshMessages(entry.channelId).catch(reportFailure);
    }
  }

  /** The conversation shows that it is loading meanwhile. */
  async #changeMembership(channelId: string, change: (ajax: ChatAjax) => Promise<ChatUserChannel>) {
    await this.#ensureLogin();
    const { dropped } = this.state;
    const before = this.#entry(channelId);
    const setLoaded = (areMessagesLoaded: boolean) =>
      this.state.doOperation((operation) => changeEntry(operation, channelId, { areMessagesLoaded }));
    setLoaded(false);
    try {
      const entry = this.addUserChannelToState(await this.#ask(change));
      // Only members are notified of new messages.
      if (!before?.isChannelMember) this.loadChannelMessages(channelId).catch(reportFailure);
      return entry;
    } finally {
      if (!dropped.aborted) setLoaded(true);
    }
  }

  async #loadingChannels<T>(list: ChannelList | undefined, work: () => Promise<T>): Promise<T> {
    const load = { list };
    runInAction(() => {
      this.#channelLoads.add(load);
      if (list) this.state.setItem(`channels.${list}.loading`, true);
    });
    try {
      return await work();
    } finally {
      runInAction(() => {
        if (!this.#channelLoads.delete(load) || !list) return;
        const goesOn = [...this.#channelLoads].some((other) => other.list === list);
        this.state.setItem(`channels.${list}.loading`, goesOn);
      });
    }
  }

  /** The chat mostly works by itself. What its users do there asks for the sign-in. */
  async #ensureLogin(): Promise<void> {
    const { dropped } = this.state;
    await Account.ensureLogin();
    if (dropped.aborted) await Promise.reject();
  }

  /** Calls with the same key share the run that is under way. */
  #task<T>(key: unknown[], work: () => Promise<T>): Promise<T> {
    return this.#tasks.share(JSON.stringify(key), work);
  }

  #askAbout<T>(channelId: string, request: (ajax: ChatAjax) => Promise<T>): Promise<T> {
    return this.#ask(request).catch((error) => {
      if (isNotFound(error)) this.dropIfLost(channelId).catch(reportFailure);
      throw error;
    });
  }

  async #ask<T>(request: (ajax: ChatAjax) => Promise<T>): Promise<T> {
    const { dropped } = this.state;
    await this.#chatAvailable.waitFor(true, dropped);
    try {
      const answer = await request(this.api.ajax(dropped));
      if (!dropped.aborted) return answer;
    } catch (error) {
      if (!dropped.aborted) throw error;
    }
    return Promise.reject();
  }
}

function listOf(type: string | undefined): ChannelList {
  return type === "private" || type === "public" || type === "topic" ? type : "feed";
}

function requestChannel(ajax: ChatAjax, data: ChannelData): Promise<ChatUserChannel> {
  const { type, users = [], roles = [], topics = [], title, summary, imageUrl, once } = data;
  if (type === "topic") return ajax.createTopicChannel({ topics });
  const body: NewChannel = {
    members: users.length ? users.map(({ tenantId, userId }) => ({ tenantId, memberId: userId })) : undefined,
    memberRoleIds: roles.length ? roles.map(({ roleId }) => roleId) : undefined,
    imageUrl: imageUrl || undefined,
  };
  return type === "public"
    ? ajax.createPublicChannel({ ...body, title, summary }, once)
    : ajax.createPrivateChannel(body, once);
}
