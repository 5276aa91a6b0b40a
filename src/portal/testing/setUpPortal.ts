import { observable } from "mobx";
import { onTestFinished, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { viewState } from "../../base/page/viewState";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { Forms } from "../../data/documents/Forms";
import { FormFilters } from "../../data/filters/FormFilters";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { FormsRemoteChildren } from "../../data/remoteForms/FormsRemoteChildren";
import { Templates } from "../../data/templates/Templates";
import { openFrom, ViewController } from "../../ui/screens";
import type { Alias } from "../../ui/screens/directory";
import { UI } from "../../ui/UI";
import { PortalController, type PortalInputs } from "../PortalController";

/** A request that waits for the test's answer. */
export interface Asked {
  /** As "GET form/". */
  line: string;
  params: URLSearchParams;
  headers: Headers;
  body: unknown;
  answer(body: unknown, status?: number): Promise<void>;
  /** Ends it as a lost connection does. */
  drop(): Promise<void>;
}

/** An id as the server makes them. */
export const id = (number: number) => String(number).padStart(24, "0");

class Viewport extends ViewController {
  override readonly model = observable(
    {
      currentUser: new CurrentUser({ userId: "me" }),
      userIsLoggedIn: false,
      userUpdates: 0,
      isSmallScreen: false,
      isMobileDevice: false,
      enableTemplates: true,
      enableWatchlist: true,
      mayLeavePortal: async () => true,
    },
    {},
    { deep: false },
  );
}

/**
 * The surroundings of an undrawn portal, until the test has finished: a clock that stands still, a server that
 * answers when the test says so, and screens that only count as built.
 */
export function setUpPortal(...screens: Alias[]) {
  const clock = new ManualClock();
  const viewport = new Viewport(undefined);
  const asked: Asked[] = [];
  /** Lets answers be read, which takes more than a few turns. */
  const settle = () => new Promise<void>((resolve) => setTimeout(resolve));
  setClock(clock);
  openFrom(Object.fromEntries(screens.map((alias) => [alias, () => new Promise(() => {})])), viewport);
  vi.spyOn(Account, "getUser").mockReturnValue(viewport.model.currentUser);
  vi.stubGlobal("fetch", (address: string, request: RequestInit) => ask(address, request));
  onTestFinished(() => {
    viewport.end();
    for (const collection of [FormsRemote, FormsRemoteChildren, FormFilters, Forms, Templates])
      collection.reset();
    localStorage.clear();
    viewState.clear();
    setClock();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  const open = (inputs: PortalInputs = {}) => new PortalController(inputs, viewport);
  /** The latest request of this kind, once it has gone out. */
  async function last(line = "GET form/"): Promise<Asked> {
    await settle();
    const found = asked.filter((request) => request.line === line).at(-1);
    if (!found) throw new Error(`${line} is not among ${asked.map((request) => request.line)}`);
    return found;
  }

  return {
    clock,
    viewport,
    asked,
    settle,
    signIn: vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never),
    notices: vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined),
    open,
    last,
    /** A portal that lists these documents. */
    async openWith(...forms: Parameters<typeof found>): Promise<PortalController> {
      const portal = open();
      void portal.browser.loader.loadForms();
      await (await last()).answer(found(...forms));
      return portal;
    },
  };

  function ask(address: string, { method = "GET", body, headers: sent }: RequestInit): Promise<Response> {
    const { pathname, searchParams } = new URL(address);
    const headers = { "content-type": "application/json" };
    return new Promise((resolve, reject) => {
      asked.push({
        line: `${method} ${pathname.replace("/api/", "")}`,
        params: searchParams,
        headers: new Headers(sent),
        body: typeof body === "string" ? JSON.parse(body) : undefined,
        answer(json, status = 200) {
          resolve(new Response(JSON.stringify(json), { status, headers }));
          return settle().then(settle);
        },
        drop() {
          reject(new TypeError("Failed to fetch"));
          return settle();
        },
      });
    });
  }
}

/** The answer to a search. */
export function found(...forms: (number | { formId: string; [member: string]: unknown })[]) {
  return {
    forms: forms.map((form) => (typeof form === "number" ? { formId: id(form) } : form)),
    total: forms.length,
  };
}
