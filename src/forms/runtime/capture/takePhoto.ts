/*
 * Asks for a picture first, then stores it and puts it into the field as one piece of work in the
 * field's turn. Giving up in the camera therefore ends everything before a turn has begun.
 */
import { Config } from "../../../core/settings/Config";
import { takePicture } from "../../../platform/camera";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { inTurn } from "./inTurn";
import { keepPhoto } from "./keepPhoto";
import { longEdgeOf } from "./longEdgeOf";
import { storePicture } from "./storePicture";

/** Takes a field's photo with the phone's camera, or lets the user choose one from its library. */
export async function takePhoto(form: OpenForm, field: MediaControl, fromLibrary = false): Promise<void> {
  const picture = await takePicture({
    source: fromLibrary ? "library" : "camera",
    longEdge: longEdgeOf(field.initialSettings),
    quality: Config.photoQuality,
    saveToPhotoAlbum: Config.saveToPhotoAlbum,
  });
  if (!picture) return;
  await inTurn(form, field, async () => {
    // A picture from the library doesn't count as new, so storePicture gives it no marker.
    const { storeId, marker } = await storePicture(picture, !fromLibrary);
    await keepPhoto(form, field, storeId, marker);
  });
}
