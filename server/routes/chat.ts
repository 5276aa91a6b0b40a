import type { Api } from "../http/Api.ts";

export function chatRoutes(app: Api): void {
  app.get("/chat/status", async ({ caller }) => ({
    isEnabled: caller.tenant.features.chat,
    isVideoCallEnabled: caller.tenant.features.videoCall,
    hasUnread: false,
  }));
}
