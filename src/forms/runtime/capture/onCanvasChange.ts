import { FileService } from "../../../data/files/FileService";
import type { DrawingControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { inTurn } from "./inTurn";
import { saveFileParams } from "./saveFileParams";

/** Stores what the user has drawn, twice as fine as the template shows it, however small the screen. */
export async function onCanvasChange(form: OpenForm, drawing: DrawingControl, layer: string): Promise<void> {
  await inTurn(form, drawing, async () => {
    const { offsetWidth, offsetHeight } = drawing.element ?? {};
    const width = 2 * (Number(drawing.width) || offsetWidth || 0);
    const height = 2 * (Number(drawing.height) || offsetHeight || 0);
    const storeId = await FileService.resizeImageAndSave(layer, width, height, "png");
    saveFileParams(form, drawing, "canvasSrc", storeId);
    if (drawing.isDestroyed) return;
    drawing.setSrc(layer, "canvasSrc", true);
    dropMissingPhoto(form, drawing);
  });
}

/** A new drawing takes the place of a photo that is lost: neither this device nor the server has it. */
function dropMissingPhoto({ document }: OpenForm, drawing: DrawingControl): void {
  const photo = FileService.getRef(document.files, drawing.dataKey ?? "", "src");
  if (drawing.missing.includes("src") && !photo?.fileId) drawing.clearSrc("src");
}
