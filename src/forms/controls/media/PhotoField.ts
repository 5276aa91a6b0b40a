/*
 * Gives a photo field its event types and registers it as "photofield"; its behavior comes from
 * `MediaField`.
 */
import { registerType } from "../../../ui/Component";
import { MediaField, type PhotoEvents } from "./MediaField";

/** One photo. */
export class PhotoField extends MediaField {
  declare readonly emits: PhotoEvents;
}

registerType("photofield", PhotoField);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    photofield: typeof PhotoField;
  }
}
