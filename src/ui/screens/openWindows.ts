import { observable, runInAction, when } from "mobx";
import { raise } from "../../base/raise";
import { type Alias, type Answer, type Inputs, loadScreen } from "./directory";
import type { AnyController } from "./ViewController";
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

/** Opens a window that no directory names, such as a message box. Resolves when it is closed. */
export async function openView<Taken, Result>(
  view: View<Taken, Result>,
  inputs: Taken,
  parent?: AnyController,
): Promise<Result | undefined> {
  const window = reopened(view as View<unknown, unknown>, inputs, parent) ?? added(view, inputs, parent);
  const { controller } = window;
  await when(() => controller.hidden);
  if (controller.ended.aborted) runInAction(() => openWindows.remove(window));
  return controller.answer as Result | undefined;
}

function added<Taken, Result>(view: View<Taken, Result>, inputs: Taken, parent?: AnyController): OpenWindow {
  const controller = view.create(inputs, parent) as AnyController;
  controller.kept = view.keep ?? false;
  lastId += 1;
  const window = { id: lastId, view: view as View<unknown, unknown>, controller };
  runInAction(() => openWindows.push(window));
  return window;
}

/** The window of this kind that is there already, where its view allows only one or keeps it. */
function reopened(
  view: View<unknown, unknown>,
  inputs: unknown,
  parent?: AnyController,
): OpenWindow | undefined {
  const there = openWindows.find((window) => {
    const isKept = view.keep && window.controller.parent === parent;
    return window.view === view && !window.controller.ended.aborted && (view.single || isKept);
  });
  if (there) runInAction(() => there.controller.reopen(inputs));
  return there;
}
