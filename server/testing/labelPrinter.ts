import type { FastifyInstance } from "fastify";

const PRINTED =
  "<StarWebPrint><Response><success>true</success><code>0</code><status>0</status></Response></StarWebPrint>";

/**
 * A label printer that prints everything: GET /api/test/labels answers what it was sent. An ordered answer
 * for the path "/StarWebPRNT/SendMessage" makes it fail or report a status.
 */
export async function labelPrinter(app: FastifyInstance): Promise<void> {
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
