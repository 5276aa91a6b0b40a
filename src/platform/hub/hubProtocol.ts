/** A client's call of a hub method. Without an id, it gets no answer. */
export interface HubCall {
  id?: number;
  method: string;
  args: unknown[];
  /** Requests the members of the result one by one, before the answer. */
  streams?: boolean;
}

/** What a hub sends. It greets first, and sends a heartbeat whenever `heartbeatInterval` has passed. */
export type HubMessage =
  | { type: "greeting"; connectionId: string }
  | { type: "item"; id: number; item: unknown }
  | { type: "answer"; id: number; result?: unknown; error?: string }
  | { type: "event"; name: string; data: unknown }
  | { type: "heartbeat" };

export const HEARTBEAT_INTERVAL = 15_000;

/** Somebody in a video room. The identity is a JSON text of tenant and user, taken from the access token. */
export interface RoomMember {
  sid: string;
  identity: string;
}

/** The events that the hub of the video rooms sends to the members of a room. */
export interface RoomHubEvents {
  ParticipantJoined: [RoomMember];
  ParticipantLeft: [RoomMember];
  /** What another browser has to say to this one. The server passes it on unread. */
  Signal: [{ from: string; signal: unknown }];
}

/** The answer to "JoinRoom". */
export interface RoomEntry {
  /** Who is there already. */
  members: RoomMember[];
  /** The servers that help browsers in different networks to reach each other. */
  iceServers: { urls: string | string[]; username?: string; credential?: string }[];
}
