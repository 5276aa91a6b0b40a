/*
 * Sets up a chat for tests without a server. `serveChat` fakes requests and the login, fills a
 * state, and puts a real service and a viewport on top of it. `serveHistory` then replaces `fetch`
 * where a test needs pages of older messages; the cleanup that `serveChat` registers takes that
 * stub away again.
 */
import { onTestFinished, vi } from "vitest";
import type { ChatMessage, ChatUserChannel } from "../../base/transfer/chatProtocol";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { answerRequests } from "../../core/testing/answerRequests";
import { ViewportModel } from "../../core/ViewportModel";
import { ViewController } from "../../ui/screens";
import { ChatViewModel } from "../bridges/ChatViewModel";
import { ChatFacade } from "../services/ChatFacade";
import { ChatService } from "../services/ChatService";
import { ChatState } from "../state/ChatState";
import { me } from "./examples";

class Viewport extends ViewController {
  override readonly model = new ViewportModel();
}

/** A chat that is ready and holds these channels, until the test has finished. `replies` may be changed on the way. */
export function serveChat(channels: ChatUserChannel[], replies: Parameters<typeof answerRequests>[0] = {}) {
  const sent = answerRequests(replies);
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  const state = new ChatState();
  // The user must be known before channels are added, since unread flags and the like depend on
  // whose channels they are.
  state.setItem("currentUserId", me.userId);
  for (const path of [
    "chatAvailable",
    "chatIsReady",
    "channels.private.loaded",
    "channels.topic.loaded",
  ] as const)
    state.setItem(path, true);
  const service = new ChatService(state, new ChatFacade());
  for (const channel of channels) service.addUserChannelToState(channel);

  const viewport = new Viewport(undefined);
  Object.assign(viewport.model, {
    currentUser: new CurrentUser({ ...me }),
    chatAvailable: true,
    isOnline: true,
  });
  onTestFinished(() => {
    viewport.end();
    vi.unstubAllGlobals();
  });
  return {
    state,
    service,
    viewport,
    replies,
    sent,
    hub: service.api.events,
    // Without an argument, the view model lives as long as the viewport, which ends with the test.
    viewModel: (until = viewport.ended) => new ChatViewModel(service, viewport.model, until),
  };
}

/** Answers requests for messages as the server does, from a history that may grow. */
export function serveHistory(stored: readonly ChatMessage[]): void {
  // The list is read anew at each request, so messages that a test pushes later are served too. It
  // must be sorted from oldest to newest.
  vi.stubGlobal("fetch", async (address: string) => {
    const { searchParams } = new URL(address);
    const start = Date.parse(searchParams.get("startFrom") ?? "9999-01-01");
    const before = stored.filter(({ createdAt }) => Date.parse(createdAt) < start);
    // Pages are counted from the newest end: of five messages, skip 1 and take 2 give end 4 and
    // the slice from 2 to 4, the third and fourth. The clamping to 0 matters because `slice` would
    // count a negative index from the end.
    const end = before.length - Number(searchParams.get("skip"));
    const messages = before.slice(Math.max(0, end - Number(searchParams.get("take"))), Math.max(0, end));
    return Response.json({ channels: [], messages });
  });
}
