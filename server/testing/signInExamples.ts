/*
 * Starts a test server and signs in an admin, an inspector and a partner's admin, each as a client
 * with its own session. The inspector role is looked up by name, and setup fails at once without
 * it.
 */
import { startTestServer, TestClient } from "./TestClient.ts";

/** A server with its example users signed in. */
export async function signInExamples() {
  const server = await startTestServer();
  const signIn = (userName: string) => TestClient.signedIn(server.address, userName);
  const admin = await signIn("admin@vexo.example");
  const roles: { name: string; roleId: string }[] = (await admin.get("account/role/")).json;
  const inspectorRole = roles.find(({ name }) => name === "Inspector");
  if (!inspectorRole) throw new Error("The example company has no inspectors.");
  return {
    server,
    admin,
    inspector: await signIn("inspector@vexo.example"),
    inspectorRole,
    partner: await signIn("admin@partner.example"),
  };
}

export type Examples = Awaited<ReturnType<typeof signInExamples>>;
