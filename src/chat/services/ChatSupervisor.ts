import { action, observable, when } from "mobx";
import { wait } from "../../base/dates/clock";
import { Delay } from "../../base/dates/Delay";
import { reportFailure } from "../../base/events/reportFailure";
import type { ChatStatus } from "../../base/transfer/chatProtocol";
import { RequestError } from "../../base/transfer/http";
import { app } from "../../core/app";
import type { ChatState } from "../state/ChatState";
import type { ChatFacade } from "./ChatFacade";
import { StatefulService } from "./StatefulService";
import { uneven } from "./uneven";

type SignInChange = [signedIn: boolean, userId: string, tenantId: string];

/** Milliseconds before each attempt to connect, counted from the failure before. */
const timeoutPolicy = [0, 2000, 10_000, 30_000];
/** After these attempts, one more follows each time that about so long has passed. */
const LONG_PAUSE = 60_000;
const FOLD_CHANGES_FOR = 100;

/** Decides whether the user has a chat, and keeps the hub connected while that is so. */
export class ChatSupervisor extends StatefulService {
  @observable accessor isOnline = globalThis.navigator?.onLine ?? true;
  readonly #chatAvailable = this.watch("chatAvailable");
  /** The connect run that is under way. */
  #run: AbortController | undefined;
  #stopping: Promise<unknown> = Promise.resolve();
  #changing: Promise<unknown> = Promise.resolve();
  /** The latest change, until it has been handled. */
  #unhandled: SignInChange | undefined;
  /** The latest change for which the status was requested. */
  #unanswered: SignInChange | undefined;
  readonly #folding = new Delay();
  /** Pending while the server is taken to be out of reach. */
  readonly #nextLook = new Delay();

  constructor(state?: ChatState, api?: ChatFacade) {
    super(state, api);
    this.#chatAvailable.onChange(() => this.#followAvailability());
    const { signal: hub } = this.api;
    hub.onbeforestop(() => this.#leaveGroups());
    hub.lifecycle.on("reconnecting", () => this.#setReady(false));
    hub.lifecycle.on("reconnected", () => this.#connectAnew());
    hub.lifecycle.on("close", () => this.#connectAnew());
    app.on("serveranswer", () => {
      if (this.#nextLook.isPending) this.#lookAgain();
    });
    for (const name of ["online", "offline"])
      globalThis.addEventListener?.(name, () => this.setOnline(navigator.onLine));
  }

  /** Requests the chat's status, one change after the other. Offline, the latest change waits for the connection. */
  onLoggedInStateChanged(...change: SignInChange): Promise<void> {
    this.#unhandled = change;
    return this.isOnline ? this.#follow(change) : Promise.resolve();
  }

  @action
  setOnline(isOnline: boolean): void {
    this.isOnline = isOnline;
    if (isOnline) this.#lookAgain();
    else this.disconnectSignal().catch(reportFailure);
  }

  /**
   * Joins the user's groups, in up to four attempts; others follow at long intervals. Returns at once when a run is
   * under way or the chat is ready.
   */
  async connectSignal(delays: readonly number[] = timeoutPolicy): Promise<void> {
    if (this.#run || !this.#chatAvailable.value || this.api.signal.getState() === "reconnecting") return;
    const run = new AbortController();
    this.#run = run;
    this.#nextLook.cancel();
    await this.#stopping;
    for (const delay of delays) {
      if (run.signal.aborted || this.state.getItem("chatIsReady")) break;
      await this.#attempt(delay, run.signal);
    }
    if (this.#run !== run) return;
    this.#run = undefined;
    if (!this.state.getItem("chatIsReady"))
      this.#nextLook.start(() => this.connectSignal([0]).catch(reportFailure), uneven(LONG_PAUSE));
  }

  /** Calls a connect run off, and stops the hub. */
  disconnectSignal(): Promise<void> {
    this.#callOffRun();
    const stopped = this.#stopping.then(() => this.api.signal.stop()).then(() => this.#setReady(false));
    this.#stopping = stopped.catch(() => undefined);
    return stopped;
  }

  /** Takes up what has failed: the question whether there is a chat, or the connection. */
  #lookAgain(): void {
    this.#nextLook.cancel();
    const handled = this.#unhandled ? this.#follow(this.#unhandled) : Promise.resolve();
    handled.then(() => this.connectSignal()).catch(reportFailure);
  }

  #follow(change: SignInChange): Promise<void> {
    const handled = this.#changing.then(() => this.#handle(change));
    this.#changing = handled.catch(() => undefined);
    return handled;
  }

  async #handle(change: SignInChange): Promise<void> {
    const [signedIn, userId, tenantId] = change;
    if (signedIn) await this.#serve(userId, tenantId);
    else this.state.removeItem("chatAvailable"); // false would close the windows in which somebody writes
    if (signedIn && this.#unhandled === change) await this.#askForStatus(change);
    if (this.#unhandled === change) this.#unhandled = undefined;
  }

  /** Nothing of another user or company stays, and nothing more of theirs arrives. */
  async #serve(userId: string, tenantId: string): Promise<void> {
    const { state } = this;
    if (state.getItem("currentUserId") === userId && state.getItem("currentTenantId") === tenantId) return;
    state.setItem("chatAvailable", false);
    await this.disconnectSignal();
    state.initCache();
    state.setItem("currentUserId", userId);
    state.setItem("currentTenantId", tenantId);
  }

  async #askForStatus(change: SignInChange): Promise<void> {
    const { isEnabled, isVideoCallEnabled, hasUnread } = await this.#getStatus(change);
    if (this.#unhandled !== change) return;
    this.state.doOperation((operation) => {
      operation.setItem("chatAvailable", isEnabled);
      operation.setItem(
        "videoCallAvailable",
        Boolean(isVideoCallEnabled && globalThis.navigator?.mediaDevices),
      );
      if (isEnabled) operation.setItem("unreadMessages", hasUnread);
    });
  }

  /** Without an answer, the question is put again later. Only its first failure gives a notice. */
  async #getStatus(change: SignInChange): Promise<ChatStatus> {
    const isRepeated = this.#unanswered === change;
    this.#unanswered = change;
    try {
      return await this.api.ajax().getStatus(isRepeated);
    } catch (error) {
      const isOutOfReach = error instanceof RequestError && (!error.status || error.status >= 500);
      if (isOutOfReach) this.#nextLook.start(() => this.#lookAgain(), uneven(LONG_PAUSE));
      throw error;
    }
  }

  #followAvailability(): void {
    this.#folding.start(() => {
      (this.#chatAvailable.value ? this.connectSignal() : this.disconnectSignal()).catch(reportFailure);
    }, FOLD_CHANGES_FOR);
  }

  async #attempt(delay: number, calledOff: AbortSignal): Promise<void> {
    try {
      await wait(delay);
      await when(() => this.isOnline && this.#chatAvailable.value === true, { signal: calledOff });
      await this.api.signal.joinUserHubGroups();
      if (!calledOff.aborted) this.#setReady(true);
    } catch {
      if (!calledOff.aborted) this.#setReady(false); // the next attempt follows, without a notice
    }
  }

  /** The server has forgotten the groups of a connection that was lost. */
  #connectAnew(): void {
    this.#callOffRun();
    this.#setReady(false);
    this.connectSignal().catch(reportFailure);
  }

  #callOffRun(): void {
    this.#run?.abort();
    this.#run = undefined;
  }

  async #leaveGroups(): Promise<void> {
    const { signal: hub } = this.api;
    // A failure changes nothing: the groups end with the connection.
    if (this.isOnline && hub.getState() === "connected")
      await hub.leaveUserHubGroups().catch(() => undefined);
  }

  #setReady(isReady: boolean): void {
    if (this.state.getItem("chatIsReady") !== isReady) this.state.setItem("chatIsReady", isReady);
  }
}
