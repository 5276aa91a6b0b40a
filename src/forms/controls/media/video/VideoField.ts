import { Config } from "../../../../core/settings/Config";
import { optional, registerType, settings } from "../../../../ui/Component";
import { type MediaEvents, MediaField } from "../MediaField";

const videoSettings = {
  /** The video's first frame, which stands for it on the page. */
  thumbSrc: optional<string | null>(),
  /** The longest that can be recorded, in seconds. */
  duration: optional<number>(),
};

interface VideoEvents extends MediaEvents {
  videochange: [files: readonly File[]];
  takevideo: [fromAlbum?: boolean];
  /** The first frame of a new video, as a JPEG in a data URL. */
  thumbchange: [picture: string];
}

/** One video, shown by its first frame. */
export class VideoField extends settings(videoSettings, MediaField) {
  declare readonly emits: VideoEvents;

  protected override readonly files = ["src", "thumbSrc"];
  protected override readonly pictures = ["thumbSrc"];

  override get isEmpty(): boolean {
    return !this.src;
  }

  override setSrc(address: string | null, property = "src", isNew = false): void {
    super.setSrc(address, property);
    if (isNew && address && this.element) void this.#makeThumbnail(address);
  }

  /** Without its first frame, a video can be played all the same. */
  protected override get isComplete(): boolean {
    return !this.missing.includes("src") && (this.allowBlank || !this.isEmpty);
  }

  async #makeThumbnail(address: string): Promise<void> {
    const picture = await firstFrame(address);
    if (picture && !this.isDestroyed && this.src === address) this.fire("thumbchange", picture);
  }
}

/** The first frame of a video as a JPEG; nothing when the browser can't play it. What has no picture never answers. */
async function firstFrame(address: string): Promise<string | undefined> {
  const video = document.createElement("video");
  video.muted = true;
  video.playsInline = true;
  video.preload = "auto";
  video.crossOrigin = "anonymous";
  video.src = address;
  const hasFrame = await new Promise<boolean>((resolve) => {
    // WebKit can have the frame before it knows its size.
    const look = () => video.readyState >= video.HAVE_CURRENT_DATA && video.videoWidth && resolve(true);
    video.onloadeddata = look;
    video.onresize = look;
    video.onerror = () => resolve(false);
    video.load();
  });
  const picture = hasFrame ? draw(video) : undefined;
  video.removeAttribute("src"); // lets go of the file
  video.load();
  return picture;
}

function draw(video: HTMLVideoElement): string {
  const canvas = document.createElement("canvas");
  canvas.width = video.videoWidth;
  canvas.height = video.videoHeight;
  canvas.getContext("2d")?.drawImage(video, 0, 0);
  return canvas.toDataURL("image/jpeg", Config.photoQuality / 100);
}

registerType("video", VideoField);

declare module "../../../../ui/components/types" {
  interface ComponentTypes {
    video: typeof VideoField;
  }
}
