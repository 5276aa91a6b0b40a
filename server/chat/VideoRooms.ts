/*
 * Keeps track of who is in which video call and passes connection offers between the browsers. A
 * member first gets a token from grantAccess, then opens the hub and hands it in with JoinRoom,
 * which moves the ticket from the waiting ones to the guests. From then on that ticket says which
 * room the connection is in and whose it is. Entering and leaving are told both to the room and to
 * the members of the channel. Both maps live in memory, so a restart empties every room.
 */
import { clock } from "../../src/base/dates/clock.ts";
import type { RoomAccess, VideoRoom } from "../../src/base/transfer/chatProtocol.ts";
import type { RoomEntry, RoomHubEvents, RoomMember } from "../../src/platform/hub/hubProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { newSecret } from "../base/secrets.ts";
import { ChatAccess } from "../forms/ChatAccess.ts";
import type { Api } from "../http/Api.ts";
import { type Channel, memberKey } from "../records/Channel.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import type { ChatHub } from "./ChatHub.ts";
import { type Connection, serveHub } from "./Hub.ts";

type Guest = Connection<RoomHubEvents>;

/** Who may enter which room. The identity that others see comes from here, never from a browser. */
interface Ticket {
  roomId: string;
  tenantId: string;
  userId: string;
  name: string;
  /**
   * In milliseconds. It limits the time until entry, not the length of the call.
   */
  expiry: number;
}

/**
 * One minute: a token granted at 1,000,000 is refused from 1,060,000 on, because the comparison
 * includes the moment of expiry.
 */
const TICKET_LIFETIME = 60_000;

/** One room for each channel, named by its id. Picture and sound go from browser to browser; only offers pass here. */
export class VideoRooms {
  readonly #tickets = new Map<string, Ticket>();
  /**
   * The key is the connection, not the person: somebody with two windows in a room is two guests.
   */
  readonly #guests = new Map<Guest, Ticket>();
  /** STUN and TURN servers. Without any, calls work within one network. */
  readonly #iceServers: RoomEntry["iceServers"] = JSON.parse(process.env.ICE_SERVERS || "[]");

  constructor(
    readonly store: Store,
    readonly chatHub: ChatHub,
  ) {}

  serve(app: Api): void {
    serveHub<RoomHubEvents>(app, this.store, "/videohub", {
      methods: {
        JoinRoom: (guest, caller, roomId, token, earlierId) => {
          // The order matters. A refused token must leave the earlier connection in place, and
          // that one must be gone before the new one enters, or the person would be in the room
          // twice.
          const ticket = this.#admit(guest, caller, roomId, token);
          this.#dismissEarlier(ticket, earlierId);
          return this.#enter(guest, ticket);
        },
        Signal: (guest, _caller, to, signal) => {
          // The receiver is sought in the sender's own room. A sender without a room has no room
          // id, which matches nobody, and the signal is dropped without an error.
          const receiver = this.#guestsIn(this.#guests.get(guest)?.roomId).find(({ id }) => id === to);
          if (receiver && this.#mayStay(guest) && this.#mayStay(receiver))
            receiver.tell("Signal", { from: guest.id, signal: Object(signal) });
        },
      },
      mayStay: (guest) => this.#mayStay(guest),
      // The transaction fails only while the server stops, when nobody is left to notify.
      closed: (guest) => void this.store.transaction(() => this.#leave(guest)).catch(() => undefined),
    });
  }

  /** A token for one entry. */
  grantAccess(access: ChatAccess, { channelId }: Channel): RoomAccess {
    const { tenantId, userId, user } = access.caller;
    mustCall(access, channelId);
    // Tokens that were never used are cleared here; nothing else removes them.
    for (const [token, { expiry }] of this.#tickets) if (expiry <= clock.now()) this.#tickets.delete(token);
    const token = newSecret();
    this.#tickets.set(token, {
      roomId: channelId,
      tenantId,
      userId,
      name: user.name,
      expiry: clock.now() + TICKET_LIFETIME,
    });
    return { token, room: this.#describe(channelId) };
  }

  /**
   * Counts connections, not people.
   */
  countIn({ channelId }: Channel): number {
    return this.#guestsIn(channelId).length;
  }

  /** Ends the calls of those who may not call any more. */
  dismissStrangers({ channelId }: Pick<Channel, "channelId">): void {
    for (const guest of this.#guestsIn(channelId)) {
      if (this.#mayStay(guest)) continue;
      // Leaving comes first, so that the others hear of it once: when the socket closes, #leave
      // runs again, finds no ticket and does nothing.
      this.#leave(guest);
      this.store.afterCommit(() => guest.socket.terminate());
    }
  }

  /** A session, a role or a partnership may end in the middle of a call. */
  #mayStay(guest: Guest): boolean {
    const { caller } = guest;
    const ticket = this.#guests.get(guest);
    if (!ticket) return true; // not in a room yet
    const channel = this.store.channels.get(ticket.roomId);
    return Boolean(caller && channel && new ChatAccess(this.store, caller).accessTo(channel).canVideoCall);
  }

  #admit(guest: Guest, caller: Caller, roomId: unknown, token: unknown): Ticket {
    const ticket = typeof token === "string" ? this.#tickets.get(token) : undefined;
    const fits = ticket && ticket.roomId === roomId && memberKey(ticket) === memberKey(caller);
    // A connection can be in one room at a time, so a second JoinRoom on it is refused too.
    if (!fits || ticket.expiry <= clock.now() || this.#guests.has(guest))
      throw new Refusal(403, "The token is not valid for this room.");
    // The right to call may have ended since the token was granted.
    mustCall(new ChatAccess(this.store, caller), ticket.roomId);
    // Deleted only after the checks, so a refused attempt doesn't use the token up.
    this.#tickets.delete(String(token));
    // Done before the newcomer enters, whose list of members then holds nobody who has lost the
    // right to call.
    this.dismissStrangers({ channelId: ticket.roomId });
    return ticket;
  }

  /** Of a browser that comes back, the connection that it has lost may still seem to be there. */
  #dismissEarlier({ roomId, ...user }: Ticket, earlierId: unknown): void {
    const earlier = this.#guestsIn(roomId).find(({ id }) => id === earlierId);
    const holder = earlier && this.#guests.get(earlier);
    // The earlier id is the browser's own claim. It counts only if that connection belongs to the
    // same user; otherwise anybody could throw others out.
    if (!holder || memberKey(holder) !== memberKey(user)) return;
    this.#leave(earlier);
    this.store.afterCommit(() => earlier.socket.terminate());
  }

  #enter(guest: Guest, ticket: Ticket): RoomEntry {
    // Collected before the newcomer is added, who would otherwise be in the returned list and be
    // told of the own arrival.
    const others = [...this.#guests].filter(([, other]) => other.roomId === ticket.roomId);
    this.#guests.set(guest, ticket);
    this.#announce(ticket.roomId);
    for (const [other] of others) other.tell("ParticipantJoined", memberOf(guest, ticket));
    return { members: others.map((entry) => memberOf(...entry)), iceServers: this.#iceServers };
  }

  #leave(guest: Guest): void {
    const ticket = this.#guests.get(guest);
    if (!ticket) return;
    // Removed before the others are told, so that neither the message nor the new list of
    // participants includes the one who left.
    this.#guests.delete(guest);
    for (const other of this.#guestsIn(ticket.roomId)) other.tell("ParticipantLeft", memberOf(guest, ticket));
    this.#announce(ticket.roomId);
  }

  #announce(roomId: string): void {
    const channel = this.store.channels.get(roomId);
    if (channel) this.chatHub.tellMembers(channel, "ReceiveVideoRoomUpdated", this.#describe(roomId));
  }

  #describe(roomId: string): VideoRoom {
    const tickets = [...this.#guests.values()].filter((ticket) => ticket.roomId === roomId);
    const participants = tickets.map(({ tenantId, userId, name }) => ({ tenantId, userId, name }));
    return { roomId, channelId: roomId, participants };
  }

  #guestsIn(roomId: string | undefined): Guest[] {
    return [...this.#guests].flatMap(([guest, ticket]) => (ticket.roomId === roomId ? [guest] : []));
  }
}

function mustCall(access: ChatAccess, channelId: string): void {
  if (!access.accessTo(access.get(channelId)).canVideoCall)
    throw new Refusal(403, "You may not call in this channel.");
}

/**
 * The sid is the connection's id, the same one that Signal takes as its receiver and JoinRoom as
 * the earlier connection.
 */
function memberOf({ id }: Guest, { tenantId, userId }: Ticket): RoomMember {
  return { sid: id, identity: JSON.stringify({ tenantId, userId }) };
}
