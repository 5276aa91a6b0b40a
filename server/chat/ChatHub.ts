/*
 * Sends events to the pages that have asked for them with JoinUserHubGroups, which is the one way
 * into the shared map of listeners. Other code names a channel or a user; the hub picks the
 * fitting listeners from the map by their rights at that moment, builds the data and leaves the
 * sending to the store until after the commit. LeaveUserHubGroups or a closed socket takes a
 * listener out again.
 */
import type { ChatHubEvents, UserIdentity } from "../../src/base/transfer/chatProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { ChatAccess } from "../forms/ChatAccess.ts";
import type { Api } from "../http/Api.ts";
import { type Channel, memberKey } from "../records/Channel.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { ChatViews } from "./ChatViews.ts";
import { type Connection, serveHub } from "./Hub.ts";

type Listener = Connection<ChatHubEvents>;
type EventName = keyof ChatHubEvents;
type Audience = (access: ChatAccess) => boolean;

/** Notifies the browsers that have joined their groups of changes in their channels, once these are on the disk. */
export class ChatHub {
  /** For each connection that has joined, the roles whose group it has left. */
  readonly #listeners = new Map<Listener, Set<string>>();

  constructor(readonly store: Store) {}

  serve(app: Api): void {
    serveHub<ChatHubEvents>(app, this.store, "/chathub", {
      methods: {
        JoinUserHubGroups: (connection, caller) => {
          new ChatAccess(this.store, caller).mustHaveChat();
          // An empty set leaves out no role. Joining a second time therefore also brings back the
          // roles left before.
          this.#listeners.set(connection, new Set());
        },
        LeaveUserHubGroups: (connection) => void this.#listeners.delete(connection),
        // Undoes an earlier leave. Before JoinUserHubGroups there is no set, so nothing happens
        // and the role isn't even checked.
        JoinUserRoleHubGroup: (connection, caller, roleId) =>
          void this.#listeners.get(connection)?.delete(ownRole(caller, roleId)),
        LeaveUserRoleHubGroup: (connection, caller, roleId) =>
          void this.#listeners.get(connection)?.add(ownRole(caller, roleId)),
      },
      closed: (connection) => this.#listeners.delete(connection),
    });
  }

  isListening(user: UserIdentity): boolean {
    return this.#windowsOf(user).length > 0;
  }

  /**
   * Listeners are chosen at once, by the members in the given channel. To reach somebody who is
   * being removed, call this with the channel as it was before the change, as ChannelWriter does.
   */
  tellMembers<Name extends EventName>(channel: Channel, name: Name, ...[data]: ChatHubEvents[Name]): void {
    this.#tell(this.#membersOf(channel), name, () => data);
  }

  tellUser<Name extends EventName>(user: UserIdentity, name: Name, ...[data]: ChatHubEvents[Name]): void {
    this.#tell(this.#windowsOf(user), name, () => data);
  }

  /** Each member gets the channel as that member may see it. */
  tellOfChannel(
    channel: Channel,
    name: "ReceiveChannelCreated" | "ReceiveChannelUpdated",
    only?: Audience,
  ): void {
    const describe = ({ request }: Listener) => new ChatViews(this.store, request).channel(channel);
    this.#tell(this.#membersOf(channel, only), name, describe);
  }

  #windowsOf(user: UserIdentity): Listener[] {
    return [...this.#listeners.keys()].filter(
      ({ caller }) => caller && memberKey(caller) === memberKey(user),
    );
  }

  #membersOf(channel: Channel, only: Audience = () => true): Listener[] {
    return [...this.#listeners].flatMap(([listener, leftRoles]) => {
      const { caller } = listener;
      if (!caller) return [];
      const access = new ChatAccess(this.store, caller);
      // Works on a copy of the channel: with roles r1 and r2 and a connection that has left r1,
      // hears is asked about r2 alone.
      const roles = channel.roles.filter(({ roleId }) => !leftRoles.has(roleId));
      return access.hears({ ...channel, roles }) && only(access) ? [listener] : [];
    });
  }

  #tell(listeners: readonly Listener[], name: EventName, dataFor: (listener: Listener) => unknown): void {
    for (const listener of listeners) {
      // Built now and not after the commit, so a later change in the same transaction doesn't show
      // in it.
      const data = dataFor(listener);
      this.store.afterCommit(() => listener.send({ type: "event", name, data }));
    }
  }
}

function ownRole({ user }: Caller, roleId: unknown): string {
  // The argument comes unchecked from a client. Returning the caller's own entry gives a real
  // string without a cast.
  const own = user.userRoleIds.find((id) => id === roleId);
  if (!own) throw new Refusal(403, "You don't have this role.");
  return own;
}
