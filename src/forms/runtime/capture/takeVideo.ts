/*
 * Gets a video from the camera or the library, then stores it and hands it to keepVideo within the
 * field's turn. Platforms without binary files are turned away before the camera opens.
 */
import { raise } from "../../../base/events/raise";
import { Info } from "../../../core/settings/Info";
import { FileService } from "../../../data/files/FileService";
import { pickVideo, recordVideo } from "../../../platform/camera";
import { UI } from "../../../ui/UI";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { currentMarker } from "./currentMarker";
import { inTurn } from "./inTurn";
import { keepVideo } from "./keepVideo";

const USUAL_DURATION = 30;

/** Records a field's video with the phone's camera, or lets the user choose one from its library. */
export async function takeVideo(form: OpenForm, field: MediaControl, fromLibrary = false): Promise<void> {
  if (!Info.supportsBinaryFileSystemAPI) {
    UI.ghostMsg("This platform is not yet supported for video files.");
    raise({ msg: "Attempted to save non-binary video file.", sourceClass: "takeVideo" });
    return;
  }
  // A missing, zero or non-numeric duration gives 0 or NaN, and both fall back to 30.
  const duration = Number(field.get("duration")) || USUAL_DURATION;
  const video = await (fromLibrary ? pickVideo() : recordVideo(duration)).catch(report);
  if (!video) return;
  await inTurn(form, field, async () => {
    const marker = fromLibrary ? undefined : await currentMarker();
    const storeId = await FileService.saveFromFile(null, video);
    await keepVideo(form, field, storeId, marker);
  });
}

/**
 * Returns undefined, so that a failed recording ends takeVideo in the same way as one without a
 * result.
 */
function report(error: { code?: unknown }): undefined {
  raise({ msg: `Video error code: ${error.code}`, sourceClass: "takeVideo" });
}
