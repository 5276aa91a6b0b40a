import { optional, registerType, settings } from "../../../../ui/Component";
import { MediaField } from "../MediaField";
import { firstFrame } from "./firstFrame";

const videoSettings = {
  /** The video's first frame, which stands for it on the page. */
  thumbSrc: optional<string | null>(),
  /** The longest that can be recorded, in seconds. */
  duration: optional<number>(),
};

/**
 * One video, shown by its first frame. Events: videochange (field, files), takevideo (field, from the album),
 * thumbchange (field, JPEG as a data URL).
 */
export class VideoField extends settings(videoSettings, MediaField) {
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
    if (picture && !this.isDestroyed && this.src === address) this.fire("thumbchange", this, picture);
  }
}

registerType("video", VideoField);

declare module "../../../../ui/components/types" {
  interface ComponentTypes {
    video: typeof VideoField;
  }
}
