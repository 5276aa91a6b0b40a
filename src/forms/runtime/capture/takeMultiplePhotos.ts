/*
 * Takes pictures with the camera under a mask and hands each one, still being stored, to keepInRow
 * together with its row. Each is waited for before the camera opens again, so the rows fill in
 * order.
 */
import { Config } from "../../../core/settings/Config";
import { takePicture } from "../../../platform/camera";
import type { DynamicPanel } from "../../controls/rows/DynamicPanel";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { keepInRow } from "./keepInRow";
import { longEdgeOf } from "./longEdgeOf";
import { storePicture } from "./storePicture";

/** Takes photos for new rows, one after another where the template wants that, until the user gives up. */
export async function takeMultiplePhotos(form: OpenForm, panel: DynamicPanel): Promise<void> {
  const settings = {
    source: "camera",
    longEdge: longEdgeOf(panel.photoPattern),
    quality: Config.photoQuality,
    saveToPhotoAlbum: Config.saveToPhotoAlbum,
  } as const;
  await underMask(form, "Resizing...", async () => {
    // If countData gives 2, the first photo goes to row 2 and the next one of a burst to row 3.
    let row = form.document.countData(panel.dataKey!);
    do {
      const picture = await takePicture(settings);
      if (!picture) return;
      await form.store(keepInRow(form, panel, row, storePicture(picture, true)));
      row += 1;
    } while (panel.burstMode);
  });
}
