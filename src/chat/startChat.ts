import { reportFailure } from "../base/events/reportFailure";
import { app } from "../core/app";
import type { CurrentUser } from "../core/session/CurrentUser";
import type { ChatController, Viewport } from "./controllers/ChatController";

/** Notifies the chat of who is signed in. The chat's code loads when somebody first is, behind the first screen. */
export function startChat(viewport: Viewport & { firstPaint: Promise<void> }): void {
  let loading: Promise<ChatController> | undefined;

  const load = async () => {
    await viewport.firstPaint;
    try {
      const { ChatController } = await import("./controllers/ChatController");
      return new ChatController(viewport);
    } catch (error) {
      loading = undefined; // the next sign-in tries again
      throw error;
    }
  };
  const follow = async (signedIn: boolean, { userId = "", tenantId = "" }: CurrentUser) => {
    if (signedIn) loading ??= load();
    await (await loading)?.supervisor.onLoggedInStateChanged(signedIn, userId, tenantId);
  };
  app.on("userchange", (...change) => follow(...change).catch(reportFailure), viewport.ended);
}
