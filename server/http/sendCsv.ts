import { stringify } from "csv-stringify/sync";
import type { FastifyReply } from "fastify";

/** Sends a table to be saved. `columns` gives the header of each member. No cell can run as a formula. */
export function sendCsv(
  reply: FastifyReply,
  fileName: string,
  columns: Record<string, string>,
  rows: object[],
): string {
  reply.type("text/csv; charset=utf-8").header("content-disposition", `attachment; filename="${fileName}"`);
  return stringify(rows, { header: true, columns, bom: true, escape_formulas: true });
}
