import { FileService } from "../../../data/files/FileService";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { inTurn } from "./inTurn";
import { saveFileParams } from "./saveFileParams";

/** Stores what the user has drawn, twice as fine as the template shows it, however small the screen. */
export async function onCanvasChange(form: OpenForm, drawing: MediaControl, layer: string): Promise<void> {
  await inTurn(form, drawing, async () => {
    const { offsetWidth, offsetHeight } = drawing.element ?? {};
    const width = 2 * (Number(drawing.width) || offsetWidth || 0);
    const height = 2 * (Number(drawing.height) || offsetHeight || 0);
    const storeId = await FileService.resizeImageAndSave(layer, width, height, "png");
    saveFileParams(form, drawing, "canvasSrc", storeId);
    if (!drawing.isDestroyed) drawing.setSrc(layer, "canvasSrc", true);
  });
}
