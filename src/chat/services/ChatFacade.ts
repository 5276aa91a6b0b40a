import { ChatAjax } from "./ChatAjax";
import { ChatHub } from "./ChatHub";

/** The only way by which the chat's services reach the server. */
export class ChatFacade {
  constructor(readonly signal = new ChatHub()) {}

  /** The events of the hub. */
  get events(): ChatHub["events"] {
    return this.signal.events;
  }

  /** Requests that are called off when `until` is aborted. */
  ajax(until?: AbortSignal): ChatAjax {
    return new ChatAjax(until);
  }
}
