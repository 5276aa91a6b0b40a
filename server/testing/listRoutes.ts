import type { FastifyInstance } from "fastify";

export interface ListedRoute {
  method: string;
  /** Below /api/, with its parameters: "form/:formId". */
  path: string;
  body?: object;
  query?: object;
}

/** GET /api/test/routes answers every route of the API that is added after this call, with its schemas. */
export function listRoutes(app: FastifyInstance): void {
  const routes: ListedRoute[] = [];
  app.get("/api/test/routes", async () => routes);
  app.addHook("onRoute", ({ method: methods, url, schema }) => {
    const { body, querystring: query } = (schema ?? {}) as Record<string, object>;
    for (const method of [methods].flat())
      if (url.startsWith("/api/") && method !== "HEAD")
        routes.push({ method, path: url.slice("/api/".length), body, query });
  });
}
