import { clock } from "../../base/dates/clock";
import type { TemplateSummary } from "../../core/embedding/EmbeddedLayer";
import type { EmbeddedUser } from "./CurrentUserSlice";
import type { Store } from "./store";

export function selectCurrentUser({ currentUser }: Store): EmbeddedUser | undefined {
  return currentUser.state.user;
}

/** A signed-out user's record stays, with a session that has ended. */
export function selectIsSignedIn(state: Store): boolean {
  const timeout = selectCurrentUser(state)?.timeout;
  return timeout !== undefined && new Date(timeout).getTime() > clock.now();
}

export function selectTemplates({ templates }: Store): TemplateSummary[] {
  return templates.list;
}
