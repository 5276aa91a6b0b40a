import { registerType } from "../../../ui/Component";
import { MediaField } from "./MediaField";

/** One photo. Events: photochange (field, files), takephoto (field, from the album), rotate (field). */
export class PhotoField extends MediaField {}

registerType("photofield", PhotoField);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    photofield: typeof PhotoField;
  }
}
