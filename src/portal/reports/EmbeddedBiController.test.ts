/*
 * Checks how the report tab chooses a report, embeds it and keeps its access token alive while the
 * user leaves, returns, edits or logs out. A fake report client writes down what it receives,
 * requests are answered by hand, and a controlled clock makes tokens run out. Each test begins
 * with open, which answers the list of reports but leaves the first report's config request
 * waiting.
 */
import { observable, runInAction } from "mobx";
import { expect, onTestFinished, test, vi } from "vitest";
import { handleErrorsWith } from "../../base/events/raise";
import { app } from "../../core/app";
import { loadReportClient } from "../../platform/reports/ReportClient";
import { ViewController } from "../../ui/screens";
import { setUpPortal } from "../testing/setUpPortal";
import { EmbeddedBiController } from "./EmbeddedBiController";

vi.mock("../../platform/reports/ReportClient");

const HOUR = 3_600_000;
const TAB = "vexo-portal-embeddedbi";
const models = {
  TokenType: { Embed: 1 },
  ViewMode: { View: 0, Edit: 1 },
  Permissions: { Read: 0, ReadWrite: 1 },
};

/**
 * Stands in for the tab's parent. Changing activeTab is how a test leaves the tab and comes back
 * to it.
 */
class Portal extends ViewController {
  override readonly model = observable({ activeTab: TAB });
}

/** The tab with its list answered. `done` lists the calls that the report client has received. */
async function open(ids = ["a", "b"], { clientFails = 0 } = {}) {
  const { clock, viewport, asked, last, settle, notices } = setUpPortal();
  const done: string[] = [];
  const errors: unknown[] = [];
  // Raised errors are collected for the test. The handler is shared, so the former one is put back
  // afterwards, also when the test fails.
  const before = handleErrorsWith(({ msg }) => errors.push(msg));
  onTestFinished(() => void handleErrorsWith(before));
  const report = {
    ...{ print() {}, reload() {}, fullscreen() {}, updateSettings() {} },
    setAccessToken: async (token: string) => void done.push(`token ${token}`),
  };
  // With clientFails at 1, the first call throws and the second one succeeds.
  vi.mocked(loadReportClient).mockImplementation(async () => {
    if (clientFails-- > 0) throw new Error("offline");
    const embed = (_: unknown, { accessToken, viewMode }: { accessToken: string; viewMode: number }) => {
      // Embedding writes "view" or "edit" and a mere renewal writes "token", so the list shows
      // whether a report was built anew or only got another token.
      done.push(`${viewMode ? "edit" : "view"} ${accessToken}`);
      return report;
    };
    return { models, powerbi: { embed, get: () => report, reset() {} } };
  });
  const portal = new Portal(undefined, viewport);
  const tab = new EmbeddedBiController(undefined, portal);
  // The fake client never touches the element, so an empty object will do.
  tab.report.render({} as HTMLElement);
  // Reads ids at the time of the answer, so a test that shortens the array changes the next list.
  const list = async () =>
    (await last("GET ebi/resource/")).answer(
      ids.map((resourceId) => ({ resourceId, resourceType: "report" })),
    );
  const config = (id: string) => last(`GET ebi/resource/report/${id}/config/`);
  const show = (activeTab: string) => runInAction(() => Object.assign(portal.model, { activeTab }));
  await list();
  return {
    ...{ tab, clock, done, errors, notices, list, config },
    leave: () => show("other"),
    // show returns the model, which is truthy, so list runs next and answers the request that the
    // return has caused.
    comeBack: () => show(TAB) && list(),
    answer: async (id: string, token: string, minutes?: number) =>
      (await config(id)).answer(withToken(token, minutes)),
    // Waits for pending work first, so that a request about to go out is counted too.
    configsAsked: () => settle().then(() => asked.filter(({ line }) => line.includes("config")).length),
  };
}

function withToken(token: string, minutesToExpiration = 60) {
  return { canEdit: true, config: { embedToken: { token }, minutesToExpiration } };
}

test("a token is renewed half a second before its end; one that ended out of sight, on return", async () => {
  const { clock, done, answer, leave, comeBack, configsAsked } = await open(["a"]);
  await answer("a", "1");
  // The renewal is due at 3,599,500 ms. This stops one millisecond before it, with the first
  // request still the only one.
  await clock.advance(HOUR - 501);
  expect(await configsAsked()).toBe(1);
  await clock.advance(1);
  await answer("a", "2");
  // The second token is still good on this return, so no config is asked for.
  leave();
  await comeBack();
  leave();
  // Nothing is renewed out of sight, however long that lasts. The return then asks once, and the
  // report gets "token 3" without being embedded again.
  await clock.advance(5 * HOUR);
  expect(await configsAsked()).toBe(2);
  await comeBack();
  await answer("a", "3");
  expect(done).toEqual(["view 1", "token 2", "token 3"]);
});

test("the chosen report is still there on return, as long as the list holds it", async () => {
  const ids = ["a", "b"];
  const { tab, clock, done, answer, leave, comeBack } = await open(ids);
  tab.resourceId = "b";
  await answer("b", "b1");
  leave();
  await clock.advance(HOUR);
  await comeBack();
  await answer("b", "b2");
  leave();
  // Report b is gone from the next list, so the tab falls back to the first one, which has to be
  // embedded anew.
  ids.pop();
  await comeBack();
  await answer("a", "a1");
  expect(done).toEqual(["view b1", "token b2", "view a1"]);
});

test("tokens that are over on arrival are renewed at once, then every 30 seconds", async () => {
  const { clock, answer, configsAsked } = await open();
  // With no minutes left, the first renewal goes out immediately. The second such token has to
  // wait 30 seconds, which keeps the tab from asking without pause.
  await answer("a", "1", 0);
  await answer("a", "2", 0);
  await clock.advance(29_999);
  expect(await configsAsked()).toBe(2);
  await clock.advance(1);
  expect(await configsAsked()).toBe(3);
});

test("late answers for another report or mode are dropped", async () => {
  const { tab, clock, done, config, answer } = await open();
  const first = await config("a");
  // Chosen while the config of a is still awaited, so that answer no longer fits when it comes.
  tab.resourceId = "b";
  await answer("b", "b1");
  await first.answer(withToken("late"));
  // Lets the renewal of b1 go out. Editing then starts before it is answered, and its token, meant
  // for viewing, must not reach the report in edit mode.
  await clock.advance(HOUR);
  const renewal = await config("b");
  void tab.edit();
  await answer("b", "b2");
  await renewal.answer(withToken("late"));
  expect(done).toEqual(["view b1", "edit b2"]);
});

test("a report that fails gives way to the first; that one is tried again on return only", async () => {
  const { tab, done, list, config, answer, leave, comeBack, configsAsked } = await open();
  tab.resourceId = "b";
  // Each failure makes the tab ask for the list again. After b it tries a, the first; after a it
  // stops, or it would go round forever. The three configs are a on opening, b, and a again.
  for (const id of ["b", "a"]) {
    await (await config(id)).drop();
    await list();
  }
  expect([tab.resourceId, await configsAsked()]).toEqual(["a", 3]);
  leave();
  await comeBack();
  await answer("a", "1");
  expect(done).toEqual(["view 1"]);
});

test("when editing can't begin, the report stays for viewing and keeps its token alive", async () => {
  const { tab, clock, done, list, config, answer } = await open();
  await answer("a", "1");
  void tab.edit();
  // Beginning to edit needs a config of its own. Its loss must neither leave the tab in edit mode
  // nor end the renewals: an hour on, the embedded report gets "token 2".
  await (await config("a")).drop();
  await list();
  await clock.advance(HOUR);
  await answer("a", "2");
  expect([tab.isEditMode, ...done]).toEqual([false, "view 1", "token 2"]);
});

test("a client that can't be loaded is reported, unmasks, and is asked for again", async () => {
  const { tab, done, errors, answer } = await open(["a"], { clientFails: 1 });
  expect([errors, tab.report.mask.text]).toEqual([["PowerBI files load problem"], undefined]);
  // The answered config makes the tab ask for the client a second time, and now it loads.
  await answer("a", "1");
  expect(done).toEqual(["view 1"]);
});

test("the next user finds nothing of the last one's report", async () => {
  const { tab, clock, answer, configsAsked } = await open();
  await answer("a", "1");
  // Has to clear the chosen report and also stop the planned renewal, so an hour later there is
  // still just the one request from opening.
  app.fire("logout");
  await clock.advance(HOUR);
  expect([tab.resourceId, tab.hasToolbar, await configsAsked()]).toEqual([undefined, false, 1]);
});

test("without reports, the user is told so", async () => {
  // The empty list alone must bring the notice; there is no report whose config could be asked
  // for.
  const { notices } = await open([]);
  expect(notices).toHaveBeenCalledWith("No available reports.<br/>Please contact your administrator.");
});
