import { Info } from "../../../core/settings/Info";
import { optional, registerType, settings } from "../../../ui/Component";
import { ActionButton } from "./ActionButton";
import type { ButtonEvents } from "./FormButton";

const photoSettings = {
  /** Lets the user choose between the camera and the album, on devices with a camera. */
  picker: false,
  /** Whether the button opens the browser's file chooser; by default where the device has no camera of its own. */
  fileInput: optional<boolean>(),
  mediaType: "image" as "image" | "video",
  /** Several files can be chosen at once. */
  multiple: false,
  /** The choice between camera and album is open. */
  isPicking: false,
};

interface PhotoButtonEvents extends ButtonEvents {
  takephoto: [];
  getphotoalbum: [];
  photochange: [files: readonly File[]];
}

/** Takes photos or videos, or lets the user choose them. */
export class PhotoButton extends settings(photoSettings, ActionButton) {
  declare readonly emits: PhotoButtonEvents;

  get hasPicker(): boolean {
    return this.picker && Info.camera && !this.isReadOnly;
  }

  get takesFiles(): boolean {
    return !this.isReadOnly && !this.hasPicker && (this.fileInput ?? !Info.camera);
  }

  override press(): void {
    if (!this.hasPicker) super.press();
    else if (!this.isInert) this.isPicking = true;
  }

  takePhoto(): void {
    this.isPicking = false;
    this.fire("takephoto");
  }

  openAlbum(): void {
    this.isPicking = false;
    this.fire("getphotoalbum");
  }

  takeFiles(files: readonly File[]): void {
    this.isPicking = false;
    this.fire("photochange", files);
  }
}

registerType("photobutton", PhotoButton);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    photobutton: typeof PhotoButton;
  }
}
