/*
 * Checks an image file, stores a resized JPEG of it and makes that the photo of a field. Resizing,
 * storing and keeping run as one task handed to inTurn, and the boolean tells callers such as
 * saveAll whether to go on.
 */
import { getMarkerFromEXIF, type PhotoMarker } from "../../../core/device/images";
import { FileService } from "../../../data/files/FileService";
import { UnreadablePictureError } from "../../../data/files/UnreadablePictureError";
import { UI } from "../../../ui/UI";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { inTurn } from "./inTurn";
import { keepPhoto } from "./keepPhoto";
import { LARGEST_FILE } from "./largestFile";
import { longEdgeOf } from "./longEdgeOf";

/** Makes a chosen or dropped file the photo of a field. False when it can't be one. */
export async function savePhoto(form: OpenForm, field: MediaControl, image?: File): Promise<boolean> {
  // Without a file the first test already holds, so the size is read only from a real image.
  if (!image?.type.startsWith("image/") || image.size > LARGEST_FILE) return refuse();
  try {
    await inTurn(form, field, async () => {
      const longEdge = longEdgeOf(field.initialSettings);
      const storeId = await FileService.resizeImageAndSave(image, longEdge, longEdge, "jpeg");
      await keepPhoto(form, field, storeId, await readMarker(image));
    });
    return true;
  } catch (error) {
    // Only an unreadable picture becomes false; other failures reach the caller.
    if (error instanceof UnreadablePictureError) return refuse();
    throw error;
  }
}

function refuse(): false {
  UI.ghostMsg("Invalid upload.");
  return false;
}

function readMarker(image: File): Promise<PhotoMarker | undefined> {
  return new Promise((resolve) => getMarkerFromEXIF(image, resolve));
}
