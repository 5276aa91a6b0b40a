import type { FastifyRequest } from "fastify";

export interface Upload {
  name: string;
  type: string;
  bytes: Buffer;
}

/** The files of a multipart request. */
export async function readUploads(request: FastifyRequest): Promise<Upload[]> {
  const uploads: Upload[] = [];
  for await (const part of request.files())
    uploads.push({ name: part.filename, type: part.mimetype, bytes: await part.toBuffer() });
  return uploads;
}
