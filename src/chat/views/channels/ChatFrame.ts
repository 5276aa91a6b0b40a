/*
 * Lets cards and conversations read the window's state and change it without importing the
 * controller that builds them, which would close a circle of imports.
 */
import type { ObservableMap } from "mobx";
import type { Region } from "../../../ui/layouts/Region";
import type { AnyController } from "../../../ui/screens";
import type { ChatViewModel } from "../../bridges/ChatViewModel";
import type { UserChannel } from "../../records/Channel";
import type { Target } from "../../state/ChatPaths";

/** What cards and conversations use of the window around them. */
export interface ChatFrame extends AnyController {
  readonly chat: ChatViewModel;
  readonly isReadyChatView: boolean;
  readonly hasOnePane: boolean;
  /**
   * One channel per type, so a change of type loses neither choice.
   */
  readonly selectedUserChannel: ObservableMap<Target, UserChannel>;
  readonly visibleChannel: UserChannel | undefined;
  readonly channelList: Region;
  showChannel(userChannel: UserChannel): void;
  showList(): void;
}
