import type { ChatService } from "../services/ChatService";
import type { ViewBridge } from "./ViewBridge";

/** Loads companies and their people. Their records are in place when a call returns. */
export class IdentityApi {
  constructor(
    readonly service: ChatService,
    readonly bridge: ViewBridge,
  ) {}

  /** Returns whether the partners are there. */
  async loadPartners(): Promise<boolean> {
    const partners = await this.service.loadPartners();
    this.bridge.flush();
    return partners !== undefined;
  }

  async getUsersAndRoles(tenantIds: readonly string[], force: boolean): Promise<void> {
    await this.service.getUsersAndRoles(tenantIds, force);
    this.bridge.flush();
  }
}
