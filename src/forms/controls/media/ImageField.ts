import { raise } from "../../../base/events/raise";
import type { Size } from "../../../base/numbers/scale";
import { blobToDataURL, normalizeURL } from "../../../base/transfer/files";
import { resizeAndCrop } from "../../../core/device/images";
import { Config } from "../../../core/settings/Config";
import { Info } from "../../../core/settings/Info";
import { takePicture } from "../../../platform/camera";
import { optional, registerType, settings } from "../../../ui/Component";
import { BaseField, type FieldEvents } from "../../../ui/fields/BaseField";
import type { Icon } from "../../../ui/icons";
import { UI } from "../../../ui/UI";

const imageSettings = {
  /** In pixels; a new picture is cut to exactly this size. */
  imageMaxWidth: optional<number>(),
  imageMaxHeight: optional<number>(),
  /** In percent. */
  photoQuality: optional<number>(),
  saveToPhotoAlbum: optional<boolean>(),
  /** Shown while there is no picture. */
  emptyGlyph: "camera" as Icon,
};

/** A listener that returns false does the work itself. */
interface ImageEvents extends FieldEvents {
  takephoto: [];
  photochange: [files: readonly File[]];
}

/** A field whose value is a picture, as a data URL. */
export class ImageField extends settings(imageSettings, BaseField) {
  declare readonly emits: ImageEvents;

  override init(): void {
    if (this.value === undefined) this.write("value", this.get("src"));
    super.init();
  }

  setSrc(address: string | null): void {
    this.setValue(address);
  }

  /** The user chooses a file. One that can't be read changes nothing. */
  async choose(files: readonly File[]): Promise<void> {
    if (this.#isLocked || !this.fire("photochange", files) || !files[0]) return;
    if (!(await this.#take(files[0]))) UI.ghostMsg("This picture can't be read.");
  }

  /** Takes a photo with the phone's camera. */
  async takePhoto(): Promise<void> {
    if (this.#isLocked || !Info.camera || !this.fire("takephoto")) return;
    const { width, height } = this.#size;
    try {
      const picture = await takePicture({
        source: "camera",
        longEdge: Math.max(width, height),
        quality: this.photoQuality || Config.photoQuality,
        saveToPhotoAlbum: this.saveToPhotoAlbum ?? Config.saveToPhotoAlbum,
      });
      if (picture && !(await this.#take(normalizeURL(picture)))) throw new Error("The photo can't be read.");
    } catch (error) {
      raise({ msg: `Camera: ${error}`, sourceClass: "ImageField" });
      UI.ghostMsg("Could not save photo.");
    }
  }

  get #isLocked(): boolean {
    return this.isReadOnly || this.isDisabled;
  }

  get #size(): Size {
    return {
      width: this.imageMaxWidth || Config.photoLongEdge,
      height: this.imageMaxHeight || Config.photoLongEdge,
    };
  }

  /** False when it is no picture. */
  async #take(source: Blob | string): Promise<boolean> {
    const picture = await resizeAndCrop(source, this.#size, "jpeg").then(blobToDataURL, () => undefined);
    if (picture && !this.isDestroyed) this.setValue(picture);
    return picture !== undefined;
  }
}

registerType("vexo-image", ImageField);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    "vexo-image": typeof ImageField;
  }
}
