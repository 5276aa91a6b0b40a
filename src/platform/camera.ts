import { browserFacts } from "./browser";
import { type PictureSettings, phoneShell } from "./phoneShell";

type Picture = Pick<PictureSettings, "source" | "quality" | "saveToPhotoAlbum"> & { longEdge: number };

/**
 * Takes a picture, or lets the user choose one: its address on the device, or a data URL. Nothing when the user
 * gives up or there is no camera.
 */
export async function takePicture({ longEdge, ...settings }: Picture): Promise<string | undefined> {
  const shell = phoneShell();
  const picture = await shell?.camera?.takePicture({
    ...settings,
    camera: "back",
    encoding: "jpeg",
    targetWidth: longEdge,
    targetHeight: longEdge,
    correctOrientation: true,
    allowEdit: shell.windows,
  });
  if (!shell || !picture) return;
  putStatusBarBack();
  return shell.windows ? `data:image/jpeg;base64,${picture}` : picture;
}

/** Lets the user choose a video: its address on the device. */
export async function pickVideo(): Promise<string | undefined> {
  return addressOf(await phoneShell()?.camera?.pickVideo());
}

/** Records a video of at most this many seconds: its address on the device. */
export async function recordVideo(duration: number): Promise<string | undefined> {
  const video = await phoneShell()?.camera?.recordVideo({ duration });
  if (video) putStatusBarBack();
  return addressOf(video);
}

/** On iOS, the camera leaves the page under the status bar. */
function putStatusBarBack(): void {
  if (browserFacts().os !== "iOS") return;
  const statusBar = phoneShell()?.statusBar;
  statusBar?.hide();
  statusBar?.show();
}

/** Android returns plain paths. */
function addressOf(path: string | undefined): string | undefined {
  return path && browserFacts().os === "Android" && !path.includes("://") ? `file://${path}` : path;
}
