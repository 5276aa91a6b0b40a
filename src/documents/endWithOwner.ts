import { app } from "../core/app";
import { presentOwner } from "../core/session/presentOwner";
import type { AnyController } from "../ui/screens";

/** A window outlasts an ended session for its own user, but ends when somebody else signs in. */
export function endWithOwner(window: AnyController): void {
  const owner = presentOwner();
  app.on("userchange", () => void (presentOwner() !== owner && window.end()), window.ended);
}
