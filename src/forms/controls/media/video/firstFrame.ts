import { Config } from "../../../../core/settings/Config";

/** The first frame of a video as a JPEG; nothing when it has no picture or the browser can't play it. */
export async function firstFrame(address: string): Promise<string | undefined> {
  const video = document.createElement("video");
  video.muted = true;
  video.playsInline = true;
  video.preload = "auto";
  video.crossOrigin = "anonymous";
  video.src = address;
  const hasFrame = await new Promise<boolean>((resolve) => {
    video.onloadeddata = () => resolve(true);
    video.onerror = () => resolve(false);
    video.load();
  });
  const picture = hasFrame ? draw(video) : undefined;
  video.removeAttribute("src"); // lets go of the file
  video.load();
  return picture;
}

function draw(video: HTMLVideoElement): string | undefined {
  const canvas = document.createElement("canvas");
  canvas.width = video.videoWidth;
  canvas.height = video.videoHeight;
  if (!canvas.width || !canvas.height) return;
  canvas.getContext("2d")?.drawImage(video, 0, 0);
  return canvas.toDataURL("image/jpeg", Config.photoQuality / 100);
}
