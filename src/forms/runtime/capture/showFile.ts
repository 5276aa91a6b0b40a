import { FileService } from "../../../data/files/FileService";
import type { FileControl } from "../controls";
import type { OpenForm } from "../OpenForm";

/** Shows a photo or video that was just stored, also where a repeater shows it again. */
export async function showFile(
  form: OpenForm,
  control: FileControl,
  storeId: string,
  isNew?: boolean,
): Promise<void> {
  if (control.isDestroyed) return;
  const address = await FileService.getURL(storeId, control.ended);
  control.setSrc(address, "src", isNew);
  form.changes.during(() => form.repeaters.show(control.dataKey ?? "", address));
}
