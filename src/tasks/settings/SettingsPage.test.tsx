/*
 * Runs the settings page in a browser against canned server answers, and checks what is sent and
 * what stays on the screen. Most of the setup lies in signIn, which fills the store and answers
 * requests, and in drawSettings, which also draws the page and opens the editor of its one task
 * type. The three tests of the page start from there. The order of categories is tested on its
 * model without drawing, and the icons by comparing pixels.
 */
import { observable } from "mobx";
import { observer } from "mobx-react-lite";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { answerRequests } from "../../core/testing/answerRequests";
import { AppRoot } from "../../embedded/AppRoot";
import { onPageEvent } from "../../embedded/EventName";
import { resetStore, store } from "../../embedded/store/store";
import { button } from "../../ui/testing/button";
import { draw } from "../../ui/testing/draw";
import { TaskTypeIcons } from "../controls/TaskTypeIcons";
import type { SettingsMenuKey } from "../screens";
import { CategoriesList } from "./CategoriesList";
import { SettingsPage } from "./SettingsPage";

const entry = (taskEventStatusId: string, index: number) => ({
  taskEventStatusId,
  isCompleted: false,
  index,
});
/**
 * The name serves as the id, too, so that the expected entries can be read without a lookup.
 */
const statuses = ["Open", "Doing", "Done", "Added Since"].map((name) => ({ id: name, name }));
const type = {
  id: "t",
  name: "Visit",
  color: "#123456",
  inputTemplateIds: ["elsewhere"],
  outputTemplateIds: [],
  taskEventStatuses: [entry("Open", 0), entry("Doing", 1), entry("Added Since", 2)],
};

function signIn(replies: Parameters<typeof answerRequests>[0]) {
  resetStore();
  // Lists load only while someone is signed in, so the store needs a user before the page is
  // drawn.
  store.currentUser.setUser({ timeout: "2999-01-01T00:00:00Z" });
  onTestFinished(() => void vi.unstubAllGlobals());
  return answerRequests({ "account/xsrf": { body: "token" }, ...replies });
}

async function drawSettings() {
  const sent = signIn({
    taskeventtype: { body: [type] },
    "taskeventtype/t": { body: type },
    taskeventstatus: { body: statuses },
  });
  // The device starts without "Added Since", which the type already uses and the server knows. The
  // template "elsewhere" is missing from the store as well.
  store.taskStatuses.setTaskStatusesDict(statuses.slice(0, 3));
  store.templates.setTemplatesDict([{ id: "1", templateId: "audit", name: "Audit" }]);
  // Plays the portal, which holds the page that is asked for and hands it down.
  const item = observable.box<SettingsMenuKey>("TASK_TYPES_SETTINGS");
  const Page = observer(() => (
    <SettingsPage
      activeMenuItem={item.get()}
      onActiveMenuItemChange={(key) => item.set(key)}
      featuresEnabled={{ isTaskManagementEnabled: true }}
      setOnBeforeTabChange={() => {}}
    />
  ));
  await page.viewport(1100, 700);
  draw(
    <AppRoot>
      <div style={{ height: 700 }}>
        <Page />
      </div>
    </AppRoot>,
  );
  await page.getByText("Visit").click();
  return { sent, item };
}

test("a type keeps a colleague's status and a template that this device lacks; its statuses are numbered anew", async () => {
  const { sent } = await drawSettings();
  await page.getByLabelText("Input Templates").fill("aud");
  await expect.element(page.getByRole("option", { name: "Audit" })).toBeVisible();
  await userEvent.keyboard("{Enter}{Escape}");
  await page.getByRole("tab", { name: "Task Status" }).click();
  // The second row is "Doing", which leaves "Open" and "Added Since".
  await button("Actions").nth(1).click();
  await page.getByRole("menuitem", { name: "Delete" }).click();
  // Two more rows make four, as many as there are statuses, so no further one can be added.
  for (const _ of "12") await button("Add Task Status").click();
  await expect.element(button("Add Task Status")).toBeDisabled();
  // The last row gets "Done". The one before it stays empty and must be missing from what is sent.
  await page.getByRole("combobox", { name: "Status" }).last().click();
  await page.getByRole("option", { name: "Done" }).click();
  await page.getByRole("switch").last().click();
  // Moves "Added Since" from the second place to the first, by keyboard.
  button("Drag to reorder").nth(1).element().focus();
  await userEvent.keyboard("{ArrowUp}");
  await button("Update").click();

  await expect.element(button("New")).toBeVisible();
  // Loads that follow the save have no body and are passed over. The color is not among the
  // editor's values, and survives because they are laid over the edited record.
  expect(sent.findLast(({ body }) => body)?.body).toEqual({
    ...type,
    inputTemplateIds: ["elsewhere", "audit"],
    taskEventStatuses: [
      entry("Added Since", 0),
      entry("Open", 1),
      { ...entry("Done", 2), isCompleted: true },
    ],
    changedFrom: { inputTemplateIds: type.inputTemplateIds, taskEventStatuses: type.taskEventStatuses },
  });
});

test("another page that the portal asks for waits for the answer to the page's own question", async () => {
  const { item } = await drawSettings();
  await page.getByLabelText("Task Type name*").fill("Visits");
  await expect.element(button("Update")).toBeEnabled();
  // Asks for another page from outside, without a click in the menu. The refusal below must set
  // the portal's choice back, and keep the editor with its text.
  item.set("TASK_STATUSES_SETTINGS");
  await button("Keep editing").click();
  await expect.poll(() => item.get()).toBe("TASK_TYPES_SETTINGS");
  await expect.element(page.getByLabelText("Task Type name*")).toHaveValue("Visits");

  await button("Task Statuses").click();
  await button("Yes, cancel").click();
  await expect.element(page.getByRole("heading", { name: "Task Statuses" })).toBeVisible();
});

test("nothing can be typed into an editor that is being saved, and its late end leaves the next editor open", async () => {
  await drawSettings();
  const name = page.getByLabelText("Task Type name*");
  await name.fill("Visits");
  await expect.element(button("Update")).toBeEnabled();
  const answer = Promise.withResolvers<void>();
  // Keeps the fetch in force so far, to pass requests on to it once the answer may come. Until
  // then, whatever the page sends is held back.
  const answerAtOnce = fetch;
  vi.stubGlobal("fetch", (address: string, init: RequestInit) =>
    answer.promise.then(() => answerAtOnce(address, init)),
  );
  const told = vi.fn();
  onTestFinished(onPageEvent("triggerGhostMessage", told));
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Saving...")).toBeVisible();
  // The mask is up, so these keys must not reach the field.
  await userEvent.keyboard(" abroad");
  await expect.element(name).toHaveValue("Visits");

  // Leaves the editor while its save is still under way, and opens one for a new record.
  await button("Cancel").click();
  await button("Yes, cancel").click();
  await button("New").click();
  answer.resolve();
  // The message is shown just before the save returns to its editor. That editor is no longer the
  // open one, so its way back to the grid must do nothing.
  await expect.poll(() => told).toHaveBeenCalled();
  await name.fill("Audit");
  await expect.element(button("Create")).toBeEnabled();
});

test("the order of categories is sent with every id, whatever a search hides, until the server takes or refuses it", async () => {
  const replies = { "businessCategories/reorder": { status: 503 } };
  const sent = signIn(replies);
  store.businessCategories.setList([..."abc"].map((id) => ({ id, name: id })));
  const list = new CategoriesList();
  // The test never calls start, so it sets by hand what a finished load would.
  list.loadState = "loaded";
  list.setSearch("a");
  list.startReordering();
  // "gone" names no category and is dropped, while "b", hidden by the search, is put at the end:
  // c, a, b.
  list.setOrder(["c", "gone", "a"]);
  await expect(list.sendOrder()).rejects.toMatchObject({ status: 503 });
  expect([list.hasNewOrder, list.orderGrid.order]).toEqual([true, ["c", "a", "b"]]);
  // signIn copies just the outer object, so this change reaches the reply in use. After a 503 the
  // new order is kept for another try; after a 403 it is given up, and a, b, c is back.
  replies["businessCategories/reorder"].status = 403;
  await expect(list.sendOrder()).rejects.toMatchObject({ status: 403 });
  expect(list.hasNewOrder).toBe(false);
  list.setSearch("");
  expect([sent.findLast(({ body }) => body)?.body, list.grid.order]).toEqual([
    { ids: ["c", "a", "b"], changedFrom: { ids: ["a", "b", "c"] } },
    ["a", "b", "c"],
  ]);
});

test("every icon of a type has a glyph", async () => {
  // A canvas does not wait for a web font, and would draw with another one if this were not loaded
  // first.
  await document.fonts.load("900 20px FontAwesome", "\uf005");
  const pen = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;
  const shapeOf = (code: string) => {
    pen.font = "900 20px FontAwesome, 'Helvetica Neue'";
    pen.clearRect(0, 0, 40, 40);
    pen.fillText(String.fromCodePoint(Number.parseInt(code, 16)), 5, 25);
    return pen.getImageData(0, 0, 40, 40).data.join();
  };
  // The picture drawn for a code without a glyph. An icon that looks exactly like it has none
  // either.
  const missing = shapeOf("efff");
  expect(Object.entries(TaskTypeIcons).filter(([, code]) => shapeOf(code) === missing)).toEqual([]);
});
