import type { FastifyInstance } from "fastify";

export function chatRoutes(app: FastifyInstance): void {
  app.get("/chat/status", async ({ caller }) => ({
    isEnabled: caller.tenant.features.chat,
    isVideoCallEnabled: caller.tenant.features.videoCall,
    hasUnread: false,
  }));
}
