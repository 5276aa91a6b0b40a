import { Config } from "../../../core/Config";
import { turnImage } from "../../../core/images";
import { FileService } from "../../../data/files/FileService";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { inTurn } from "./inTurn";
import { saveFileParams } from "./saveFileParams";

/** Turns a photo and what is drawn on it a quarter to the left, each in its own file. */
export async function rotatePhoto(form: OpenForm, field: MediaControl): Promise<void> {
  await inTurn(form, field, async () => {
    const { loaded, naturalWidth: width, naturalHeight: height } = field;
    if (!loaded) return;
    for (const property of ["src", "canvasSrc"] as const) {
      const address = field.get(property);
      if (typeof address !== "string" || !address) continue;
      const turned = await turnImage(address, { width, height });
      const shown = turned.toDataURL("image/png");
      const stored = property === "src" ? turned.toDataURL("image/jpeg", Config.photoQuality / 100) : shown;
      saveFileParams(form, field, property, await FileService.save(null, stored));
      field.setSrc(shown, property);
      if (property === "src") form.changes.during(() => form.repeaters.show(field.dataKey!, shown));
    }
  });
}
