import { unsavedWork } from "../../base/page/unsavedWork";
import { UI } from "../../ui/UI";

/** To be asked before a user leaves or goes on for another company: that ends the screens of all tabs. */
export async function mayEndOtherTabs(): Promise<boolean> {
  const question = "Another tab has unsaved changes. Do you want to discard them?";
  return !(await unsavedWork.isInOtherTab()) || UI.confirmWarning("Discard changes", question);
}
