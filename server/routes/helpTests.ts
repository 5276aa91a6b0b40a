import type { FastifyInstance } from "fastify";
import { jsonText } from "../http/jsonText.ts";
import type { Server } from "../http/Server.ts";
import { standInDirectory } from "../session/microsoft.ts";
import { orderedAnswers } from "./orderedAnswers.ts";

const PRINTED =
  "<StarWebPrint><Response><success>true</success><code>0</code><status>0</status></Response></StarWebPrint>";

export interface ListedRoute {
  method: string;
  /** Below /api/, with its parameters: "form/:formId". */
  path: string;
  body?: object;
  query?: object;
}

/** Adds what only tests may ask for, and stand-ins for outside services. */
export async function helpTests(app: FastifyInstance, server: Server): Promise<void> {
  const directory = await standInDirectory();
  server.checkIdToken = directory.check;
  orderedAnswers(app);
  cutHubs(app);
  idTokens(app, directory.sign);
  await labelPrinter(app);
  listRoutes(app);
}

/**
 * POST /api/test/hubs/cut drops every web socket, as a lost line would. To have a hub refuse, order an answer for its
 * path: the handshake is a request like others.
 */
function cutHubs(app: FastifyInstance): void {
  app.post("/api/test/hubs/cut", async () => {
    for (const socket of app.websocketServer.clients) socket.terminate();
    return {};
  });
}

/** POST /api/test/idtoken {email} returns a token as a Microsoft sign-in of that user would give it. */
function idTokens(app: FastifyInstance, sign: (email: string) => Promise<string>): void {
  app.post<{ Body: { email: string } }>("/api/test/idtoken", async ({ body }, reply) =>
    jsonText(reply, await sign(body.email)),
  );
}

/**
 * A label printer that prints everything: GET /api/test/labels returns what it was sent. An ordered answer
 * for the path "/StarWebPRNT/SendMessage" makes it fail or report a status.
 */
async function labelPrinter(app: FastifyInstance): Promise<void> {
  const labels: string[] = [];
  await app.register(async (printer) => {
    printer.removeAllContentTypeParsers();
    printer.addContentTypeParser("*", { parseAs: "string" }, async (_: unknown, text: string) => text);
    printer.post<{ Body: string }>("/StarWebPRNT/SendMessage", async ({ body }, reply) => {
      labels.push(body);
      return reply.type("text/xml").send(PRINTED);
    });
  });
  app.get("/api/test/labels", async () => labels);
}

/** GET /api/test/routes returns every route of the API that is added after this call, with its schemas. */
function listRoutes(app: FastifyInstance): void {
  const routes: ListedRoute[] = [];
  app.get("/api/test/routes", async () => routes);
  app.addHook("onRoute", ({ method: methods, url, schema }) => {
    const { body, querystring: query } = (schema ?? {}) as Record<string, object>;
    for (const method of [methods].flat())
      if (url.startsWith("/api/") && method !== "HEAD")
        routes.push({ method, path: url.slice("/api/".length), body, query });
  });
}
