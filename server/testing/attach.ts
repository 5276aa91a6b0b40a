import type { Answer, TestClient } from "./TestClient.ts";

/** Sends files as a browser does, which sets the content type with its own boundary. */
export async function attach(
  client: TestClient,
  path: string,
  names: string[],
  headers = {},
  content = "<svg/>",
): Promise<Answer> {
  const body = new FormData();
  for (const name of names) body.append("files", new Blob([content], { type: "image/svg+xml" }), name);
  const encoded = new Response(body);
  const type = encoded.headers.get("content-type") ?? "";
  const bytes = new Uint8Array(await encoded.arrayBuffer());
  return client.send("POST", path, bytes, { "content-type": type, ...headers });
}
