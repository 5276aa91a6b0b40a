/*
 * Makes recorded, picked or uploaded videos and their thumbnails the files of a field. Each way in
 * does its storing through inTurn, so work on the same field runs one after another, and both
 * kinds of video end in keepVideo. Files above LARGEST_FILE are refused: an upload before it is
 * stored, a recording afterwards.
 */
import { raise } from "../../../base/events/raise";
import { Info } from "../../../core/settings/Info";
import { FileService } from "../../../data/files/FileService";
import { releaseFiles } from "../../../data/files/releaseFiles";
import { pickVideo, recordVideo } from "../../../platform/camera";
import { UI } from "../../../ui/UI";
import type { MediaField } from "../../controls/media/MediaField";
import type { OpenForm } from "../OpenForm";
import {
  type CaptureMarker,
  clearCanvas,
  currentMarker,
  inTurn,
  LARGEST_FILE,
  saveFileParams,
  showFile,
} from "./storedFiles";

const USUAL_DURATION = 30;
const MEGABYTE = 1024 * 1024;

/** Records a field's video with the phone's camera, or lets the user choose one from its library. */
export async function takeVideo(form: OpenForm, field: MediaField, fromLibrary = false): Promise<void> {
  if (!Info.supportsBinaryFileSystemAPI) {
    UI.ghostMsg("This platform is not yet supported for video files.");
    raise({ msg: "Attempted to save non-binary video file.", sourceClass: "takeVideo" });
    return;
  }
  const duration = Number(field.get("duration")) || USUAL_DURATION;
  const video = await (fromLibrary ? pickVideo() : recordVideo(duration)).catch(report);
  if (!video) return;
  await inTurn(form, field, async () => {
    const marker = fromLibrary ? undefined : await currentMarker();
    const storeId = await FileService.saveFromFile(null, video);
    // The size is read from the stored file, so one that is too large has to be released again
    // here.
    const { size } = await FileService.read(storeId);
    if (size <= LARGEST_FILE) return keepVideo(form, field, storeId, marker);
    releaseFiles([{ key: "", storeId }]);
    // Not awaited: the turn would otherwise last until the alert is closed, and later work on this
    // field would wait for it.
    void refuseSize(size);
  });
}

/** Makes a chosen file the video of a field. */
export async function saveVideo(form: OpenForm, field: MediaField, [file]: readonly File[]): Promise<void> {
  if (!file) return;
  if (file.size > LARGEST_FILE) return refuseSize(file.size);
  if (!file.type.startsWith("video/")) {
    UI.ghostMsg("Invalid upload.");
    return;
  }
  await inTurn(form, field, async () => {
    await keepVideo(form, field, await FileService.save(null, file));
  });
}

/**
 * saveFileParams also copes with a field whose row is gone, by releasing the file. The check for a
 * destroyed field therefore guards just the display.
 */
export async function onVideoThumbChange(form: OpenForm, video: MediaField, picture: string): Promise<void> {
  await inTurn(form, video, async () => {
    saveFileParams(form, video, "thumbSrc", await FileService.save(null, picture));
    if (!video.isDestroyed) video.setSrc(picture, "thumbSrc");
  });
}

async function refuseSize(size: number): Promise<void> {
  // 62,914,560 bytes are shown as "60.0 MB".
  const megabytes = (size / MEGABYTE).toFixed(1);
  await UI.alert("File size too large", `Your file is ${megabytes} MB. 50 MB is currently supported.`);
}

function report(error: { code?: unknown }): undefined {
  raise({ msg: `Video error code: ${error.code}`, sourceClass: "takeVideo" });
}

/** Makes a stored video the one of a field. The picture of the old one goes with it. */
async function keepVideo(
  form: OpenForm,
  field: MediaField,
  storeId: string,
  marker?: CaptureMarker,
): Promise<void> {
  // The document gets the new video before the old thumbnail is dropped and before anything is
  // shown. With isNew set, showFile lets the control make a new thumbnail.
  saveFileParams(form, field, "src", storeId, marker);
  clearCanvas(form, field, "thumbSrc");
  await showFile(form, field, storeId, true);
}
