import type { Api } from "../http/Api.ts";

/** Where no map service is set, this server answers for it, with the stand-in that is built with the application. */
export function mapRoutes(app: Api): void {
  // The script finds its callback in the address that the page asked for.
  app.get("/maps/mapcontrol", { config: { open: true } }, async (_request, reply) =>
    reply.redirect("/resources/libs/mapcontrol.js"),
  );
}
