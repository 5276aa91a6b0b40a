import { observable, runInAction } from "mobx";
import { raise } from "../../base/raise";
import { type Alias, type Answer, type Inputs, loadScreen } from "./directory";
import type { AnyController, ViewController } from "./ViewController";
import type { View } from "./view";

export interface OpenWindow {
  id: number;
  view: View<unknown, unknown>;
  controller: AnyController;
}

/** The screens that are open as windows, kept ones that are hidden included. */
export const openWindows = observable.array<OpenWindow>([], { deep: false });
let lastId = 0;

/** Opens a screen as a window. A screen that can't be loaded is reported, and answers nothing. */
export async function openScreen<A extends Alias>(
  alias: A,
  inputs: Inputs<A>,
  parent?: AnyController,
): Promise<Answer<A> | undefined> {
  try {
    const view = await loadScreen(alias);
    if (parent?.ended.aborted) return;
    return await openView(view, inputs, parent);
  } catch (error) {
    raise({
      msg: String(error),
      sourceClass: alias,
      stack: error instanceof Error ? error.stack : undefined,
    });
  }
}

/** Opens a window that no directory names, such as a message box. */
export async function openView<Taken, Result>(
  view: View<Taken, Result>,
  inputs: Taken,
  parent?: AnyController,
): Promise<Result | undefined> {
  const controller = view.create(inputs, parent);
  lastId += 1;
  const window: OpenWindow = { id: lastId, view: view as View<unknown, unknown>, controller };
  runInAction(() => openWindows.push(window));
  await end(controller);
  runInAction(() => openWindows.remove(window));
  return controller.answer;
}

function end(controller: ViewController<unknown, unknown>): Promise<void> {
  return new Promise((resolve) => {
    controller.ended.addEventListener("abort", () => resolve(), { once: true });
    if (controller.ended.aborted) resolve();
  });
}
