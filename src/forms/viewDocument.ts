import { app } from "../core/app";
import { FormService } from "../data/documents/FormService";
import type { AnyController } from "../ui/screens";
import { openWindows } from "../ui/screens/openWindows";
import "./formEvents";

/**
 * Opens a document of the server to be read, as it is or as it was. On a slow line, users go on with something else
 * meanwhile, which the document would sweep away: it opens only for somebody who has stayed where it was pressed.
 */
export async function viewDocument(
  screen: AnyController,
  formId: string,
  versionTimestamp?: string,
): Promise<void> {
  const isStillThere = stayingAt(screen);
  const form = await FormService.getView(formId, versionTimestamp);
  if (isStillThere()) app.fire("openform", form, { version: versionTimestamp });
}

/** Whether the user is still at this screen, in the same tab, and has opened no window since. */
export function stayingAt(screen: AnyController, tab = screen.inherited("activeTab")): () => boolean {
  const before = shownWindows();
  return () =>
    !screen.ended.aborted &&
    screen.inherited("activeTab") === tab &&
    shownWindows().every((window) => before.includes(window));
}

function shownWindows() {
  return openWindows.filter(({ controller }) => !controller.hidden);
}
