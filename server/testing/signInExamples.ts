import { startTestServer, TestClient } from "./TestClient.ts";

/** A server with its example users signed in. */
export async function signInExamples() {
  const server = await startTestServer();
  const signIn = (userName: string) => TestClient.signedIn(server.address, userName);
  return {
    server,
    admin: await signIn("admin@vexo.example"),
    inspector: await signIn("inspector@vexo.example"),
    partner: await signIn("admin@partner.example"),
  };
}

export type Examples = Awaited<ReturnType<typeof signInExamples>>;
