import type { FastifyInstance } from "fastify";

/**
 * POST /api/test/hubs/cut drops every web socket, as a lost line would. To have a hub refuse, order an answer for its
 * path: the handshake is a request like others.
 */
export function cutHubs(app: FastifyInstance): void {
  app.post("/api/test/hubs/cut", async () => {
    for (const socket of app.websocketServer.clients) socket.terminate();
    return {};
  });
}
