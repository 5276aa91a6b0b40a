import type { FastifyReply } from "fastify";
import type { FileStore } from "../http/openFileStore.ts";
import type { StoredFile } from "../records/StoredFile.ts";

/** Whatever users upload must not run in Vexo's name: no scripts, and an origin of its own. */
const harmless = [
  "default-src 'none'",
  "img-src 'self' data:",
  "media-src 'self'",
  "style-src 'unsafe-inline'",
  "sandbox",
].join("; ");

/** Sends a file for the browser to show, or to save under a name. */
export function sendFile(reply: FastifyReply, files: FileStore, file: StoredFile, name = ""): FastifyReply {
  return withFileHeaders(reply, file.type, name).sendFile(file.fileId, files.folder, {
    contentType: false,
    cacheControl: false,
  });
}

export function withFileHeaders(reply: FastifyReply, type: string, name = ""): FastifyReply {
  // Browsers show PDF in a viewer of their own, which a sandbox would keep out.
  if (type !== "application/pdf") reply.header("content-security-policy", harmless);
  if (name) reply.header("content-disposition", `attachment; filename*=UTF-8''${encodeName(name)}`);
  return reply.type(isScript(type) ? "text/plain" : type).header("access-control-allow-origin", "*");
}

/** The page runs scripts of its own address, where uploaded files lie, too. */
function isScript(type: string): boolean {
  return /(java|ecma|j|live)script/i.test(type);
}

function encodeName(name: string): string {
  return encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);
}
