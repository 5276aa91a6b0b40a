import { observable, when } from "mobx";
import { raise } from "../../base/events/raise";
import { unsavedWork } from "../../base/page/unsavedWork";
import { removeWhere } from "../../base/values/removeWhere";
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
/** The screens whose code is being loaded, with who opens them. */
const loading: { alias: Alias; parent?: AnyController }[] = [];
let lastId = 0;

/** Whether a window has been asked for whose code has yet to come. */
export function isLoadingWindow(): boolean {
  return loading.length > 0;
}

unsavedWork.check(() => openWindows.some(({ controller }) => !controller.hidden && controller.hasUnsaved()));

/**
 * Opens a screen as a window. A screen that can't be loaded is reported, and nothing is returned. Nor is it for the
 * second of two presses on a button whose window isn't there yet.
 */
export async function openScreen<A extends Alias>(
  alias: A,
  inputs: Inputs<A>,
  parent?: AnyController,
): Promise<Answer<A> | undefined> {
  if (loading.some((other) => other.alias === alias && other.parent === parent)) return;
  try {
    const view = await loadOnce(alias, parent);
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

async function loadOnce<A extends Alias>(alias: A, parent?: AnyController) {
  const opening = { alias, parent };
  loading.push(opening);
  try {
    return await loadScreen(alias);
  } finally {
    removeWhere(loading, (other) => other === opening);
  }
}

/** Opens a window that no directory names, such as a message box. Resolves when it is closed. */
export async function openView<Taken, Result>(
  view: View<Taken, Result>,
  inputs: Taken,
  parent?: AnyController,
): Promise<Result | undefined> {
  const there = windowOf(view as View<unknown, unknown>, parent);
  if (!there) return showWindow(view, view.create(inputs, parent));
  there.controller.reopen(inputs);
  return closed(there) as Promise<Result | undefined>;
}

/** Opens a window whose controller is there already. */
export function showWindow<Taken, Result>(
  view: View<Taken, Result>,
  controller: ViewController<Taken, Result>,
): Promise<Result | undefined> {
  lastId += 1;
  const window = { id: lastId, view, controller } as OpenWindow;
  controller.kept = view.keep ?? false;
  openWindows.push(window);
  return closed(window) as Promise<Result | undefined>;
}

/** Ends every window without asking. Open questions count as not answered. */
export function endAllScreens(): void {
  for (const { controller } of [...openWindows]) controller.end();
}

/** The window of this kind that is there already, where its view allows only one or keeps it. */
function windowOf(view: View<unknown, unknown>, parent?: AnyController): OpenWindow | undefined {
  if (!view.single && !view.keep) return;
  return openWindows.find(
    ({ view: other, controller }) =>
      other === view && !controller.ended.aborted && (view.single || controller.parent === parent),
  );
}

async function closed(window: OpenWindow): Promise<unknown> {
  const { controller } = window;
  await when(() => controller.hidden);
  if (controller.ended.aborted) openWindows.remove(window);
  return controller.answer;
}
