/*
 * Sends the chat's requests and checks the shape of their answers. The public methods only choose
 * method, path and the member that the answer must have; they all end in `#request`, those that
 * answer with one channel mostly by way of `#channel`. There the account is awaited first, then
 * the request goes out with the instance's `until` signal. An instance keeps no other state, so
 * one signal calls off whatever was requested through it.
 */
import { formatDate } from "../../base/dates/formatDate";
import type {
  AuthoredMessage,
  ChatMessage,
  ChatPartner,
  ChatStatus,
  ChatUser,
  ChatUserChannel,
  NewChannel,
  RoomAccess,
  TopicReference,
  UsersRoles,
} from "../../base/transfer/chatProtocol";
import { RequestError, type RequestOptions } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";

export interface ChannelQuery {
  /** Anything but a type of channel stands for all types. */
  type?: string;
  skip?: number;
  take?: number;
  unreadOnly?: boolean;
}

/** A message that the server doesn't have yet. */
export type OutgoingMessage = Pick<ChatMessage, "channelId" | "body"> & Partial<ChatMessage>;

type Method = "get" | "post" | "delete";
/**
 * Leaves out `url`, `signal` and the checks of the answer, so that no caller can replace what
 * `#request` sets.
 */
type Options = Pick<RequestOptions, "params" | "jsonData" | "once" | "silentRefresh" | "timeout">;

/** Milliseconds. */
const MOST_WAIT_IN_CALL = 10_000;
/**
 * Typed as unknown so that `includes` accepts an arbitrary string, or undefined.
 */
const channelTypes: unknown[] = ["private", "public", "topic"];

/** The chat's requests. They ask nobody to sign in. Once `until` is aborted, they fail without a notice. */
export class ChatAjax {
  constructor(readonly until?: AbortSignal) {}

  getStatus(silentRefresh?: boolean): Promise<ChatStatus> {
    return this.#request("get", "status", "isEnabled", { silentRefresh });
  }

  loadUserChannels({ type, ...page }: ChannelQuery = {}): Promise<{ channels: ChatUserChannel[] }> {
    // A query `{ type: "recent", take: 20 }` is sent with `take` 20 and an undefined type, as
    // "recent" isn't in the list. The paging members pass through unchanged.
    const params = { ...page, type: channelTypes.includes(type) ? type : undefined };
    return this.#request("get", "channels", "channels", { params });
  }

  getUsersRoles(ids: readonly string[]): Promise<{ tenants: UsersRoles[] }> {
    return this.#request("get", "usersroles", "tenants", { params: { ids } });
  }

  getUserChannel(channelId: string): Promise<ChatUserChannel> {
    return this.#channel("get", channelId);
  }

  /** Whether the server withholds a channel from this user. The request gives no notice; no answer is no refusal. */
  isRefused(channelId: string): Promise<boolean> {
    const asked = this.#request("get", `channels/${channelId}`, undefined, { silentRefresh: true });
    // The second handler turns a failure into an answer: status 404 gives true, another status or
    // a lost connection gives false. Callers therefore can't tell "not refused" from "couldn't
    // ask".
    return asked.then(() => false, isNotFound);
  }

  joinUserToChannel(channelId: string, tenantId: string, userId: string): Promise<ChatUserChannel> {
    return this.#channel("post", `${channelId}/members`, { channelId, tenantId, userId });
  }

  unjoinUserFromChannel(channelId: string, tenantId: string, userId: string): Promise<ChatUserChannel> {
    return this.#channel("delete", `${channelId}/members`, { channelId, tenantId, userId });
  }

  joinRoleToChannel(channelId: string, tenantId: string, userRoleId: string): Promise<ChatUserChannel> {
    return this.#channel("post", `${channelId}/roles`, { channelId, tenantId, userRoleId });
  }

  unjoinRoleFromChannel(channelId: string, tenantId: string, userRoleId: string): Promise<ChatUserChannel> {
    return this.#channel("delete", `${channelId}/roles`, { channelId, tenantId, userRoleId });
  }

  createPrivateChannel(body: NewChannel, once?: string): Promise<ChatUserChannel> {
    return this.#channel("post", "private", body, once);
  }

  createPublicChannel(body: NewChannel, once?: string): Promise<ChatUserChannel> {
    return this.#channel("post", "public", body, once);
  }

  createTopicChannel(body: { topics: readonly TopicReference[] }): Promise<ChatUserChannel> {
    return this.#channel("post", "topic", body);
  }

  loadChannelMessages(
    channelId: string,
    start?: Date,
    skip?: number,
    take?: number,
  ): Promise<{ users?: ChatUser[]; messages: ChatMessage[] }> {
    // Without a start the `&&` leaves `startFrom` undefined, and `formatDate` isn't called.
    const params = { skip, take, startFrom: start && formatDate(start, "c"), channelId };
    return this.#request("get", `channels/${channelId}/messages`, "messages", { params });
  }

  /** Silent in the middle of a call, which can't wait long for an answer that hangs on a lost line. */
  getVideoRoomAccess(channelId: string, silentRefresh?: boolean): Promise<Partial<RoomAccess> | undefined> {
    // A silent request gives up after 10 seconds; otherwise no limit is set here, and the request
    // layer decides.
    const timeout = silentRefresh ? MOST_WAIT_IN_CALL : undefined;
    return this.#request("get", `video/access/${channelId}`, undefined, { silentRefresh, timeout });
  }

  loadPartners(): Promise<{ partners: ChatPartner[] }> {
    return this.#request("get", "partners", "partners");
  }

  sendChatMessage(message: OutgoingMessage): Promise<AuthoredMessage> {
    // The channel's id serves twice: in the path, and in the body as part of the message.
    return this.#request("post", `channels/${message.channelId}/messages`, "message", { jsonData: message });
  }

  async updateLastSeenChatMessage(channelId: string, messageId: string): Promise<void> {
    // Awaited without returning the answer, which callers have no use for; a failure still reaches
    // them.
    await this.#request("post", `channels/${channelId}/messages/${messageId}/lastseen`);
  }

  /**
   * Puts the path under `channels/` and demands a `channel` in the answer: "post" with "private"
   * goes to `chat/channels/private`.
   */
  #channel(method: Method, path: string, jsonData?: object, once?: string): Promise<ChatUserChannel> {
    return this.#request(method, `channels/${path}`, "channel", { jsonData, once });
  }

  /** An answer without the expected member is no success. Where none is expected, it may be empty. */
  async #request<T>(method: Method, path: string, expected?: keyof T, options: Options = {}): Promise<T> {
    // Must come before the request: if this rejects, nothing is sent.
    await Account.ifLoggedIn({ silent: options.silentRefresh });
    // `Object(body)` turns null into an empty object, where a bare `in` would throw. Only the
    // member's presence counts, not its value: `{ isEnabled: false }` is a valid status.
    const check = expected ? { accepts: (body: unknown) => expected in Object(body) } : { mayBeEmpty: true };
    // `options` is spread last, so its members would win over equal names before it; the type
    // `Options` rules such names out.
    return Request[method]<T>({ url: `chat/${path}`, signal: this.until, ...check, ...options });
  }
}

/**
 * The class is tested first, since a caught value can be anything; an error that isn't a
 * `RequestError` counts as some other failure.
 */
export function isNotFound(error: unknown): boolean {
  return error instanceof RequestError && error.status === 404;
}

export function isForbidden(error: unknown): boolean {
  return error instanceof RequestError && error.status === 403;
}
