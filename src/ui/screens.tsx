import { type Alias, type Answer, type Directory, type Inputs, setDirectory } from "./screens/directory";
import { openScreen } from "./screens/openWindows";
import type { AnyController } from "./screens/ViewController";

export { type Directory, hasPackage } from "./screens/directory";
export { EditController } from "./screens/EditController";
export { Screen } from "./screens/Screen";
export { type AnyController, ViewController } from "./screens/ViewController";
export { type View, view } from "./screens/view";
export { Windows } from "./screens/Windows";

let rootController: AnyController | undefined;

/** Called once at start-up, with the directory of all screens and the controller that every chain ends at. */
export function openFrom(screens: Directory, root: AnyController): void {
  setDirectory(screens);
  rootController = root;
}

/** Opens a window for a caller that has no controller; without a parent, it hangs under the root's. */
export function open<A extends Alias>(
  alias: A,
  inputs: Inputs<A>,
  parent: AnyController | undefined = rootController,
): Promise<Answer<A> | undefined> {
  return openScreen(alias, inputs, parent);
}
