/*
 * Asks the chat's server for access to a channel's video room, and passes on the hub's updates of
 * rooms until the given signal aborts.
 */
import type { RoomAccess, VideoRoom } from "../../base/transfer/chatProtocol";
import { ChatFacade } from "../services/ChatFacade";
import { ServiceManager } from "../services/ServiceManager";

/** What a call needs of the chat's server. */
export class VideoCallApi {
  readonly #chat = ServiceManager.get(ChatFacade);

  async getVideoRoomAccess(channelId: string, until: AbortSignal): Promise<RoomAccess> {
    // An empty answer becomes an empty object, so it fails below with the same error as an
    // incomplete one.
    const { token, room } = (await this.#chat.ajax(until).getVideoRoomAccess(channelId)) ?? {};
    if (!token || !room) throw new Error("Cannot get room access");
    return { token, room };
  }

  onVideoRoomUpdated(listener: (room: VideoRoom) => void, until: AbortSignal): void {
    this.#chat.events.on("ReceiveVideoRoomUpdated", listener, until);
  }
}
