import { FileService } from "../../../data/files/FileService";
import { currentMarker } from "./currentMarker";
import type { CaptureMarker } from "./saveFileParams";

export interface StoredPicture {
  storeId: string;
  marker?: CaptureMarker;
}

/** Stores what the camera has answered. A new picture comes with its place and time. */
export async function storePicture(picture: string, isNew: boolean): Promise<StoredPicture> {
  const marker = isNew ? await currentMarker() : undefined;
  const isContent = picture.startsWith("data:");
  const storeId = await (isContent
    ? FileService.save(null, picture)
    : FileService.saveFromFile(null, picture));
  return { storeId, marker };
}
