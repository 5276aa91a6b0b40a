/*
 * Gives the hub's group calls names and types, and leaves the connection to `HubClient`; each
 * method passes the name of a server method to `invoke` and returns its promise.
 */
import type { ChatHubEvents } from "../../base/transfer/chatProtocol";
import { Config } from "../../core/settings/Config";
import type { HubSettings } from "../../platform/hub/HubConnection";
import { HubClient } from "./HubClient";

/** Brings the chat's live traffic, once the user's groups are joined. */
export class ChatHub extends HubClient<ChatHubEvents> {
  /**
   * No slash is inserted, so `apiUrl` has to end in one: "/api/" gives "/api/chathub".
   */
  constructor(settings: HubSettings = { url: `${Config.apiUrl}chathub` }) {
    super(settings);
  }

  joinUserHubGroups(): Promise<void> {
    return this.invoke("JoinUserHubGroups");
  }

  leaveUserHubGroups(): Promise<void> {
    return this.invoke("LeaveUserHubGroups");
  }

  joinUserRoleHubGroup(roleId: string): Promise<void> {
    return this.invoke("JoinUserRoleHubGroup", roleId);
  }

  leaveUserRoleHubGroup(roleId: string): Promise<void> {
    return this.invoke("LeaveUserRoleHubGroup", roleId);
  }
}
