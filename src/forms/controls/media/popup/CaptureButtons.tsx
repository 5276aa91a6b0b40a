/*
 * Offers the buttons for a new photo or video, depending on what the device can do. Files from a
 * file dialog go to pick, while take asks the caller to start the camera or the album.
 */
import { observer } from "mobx-react-lite";
import { Info } from "../../../../core/settings/Info";
import { Button } from "../../../../ui/buttons/Button";
import { FileButton } from "../../../../ui/buttons/FileButton";
import type { MediaField } from "../MediaField";

interface CaptureButtonsProps {
  field: MediaField;
  media: "image" | "video";
  /** Uses the phone's camera, or its album. */
  take: (fromAlbum: boolean) => void;
  /** Takes over files that the user has chosen. */
  pick: (files: File[]) => void;
}

/** Take a photo or video with the camera, or choose one. */
export const CaptureButtons = observer(({ field, media, take, pick }: CaptureButtonsProps) => {
  if (!field.canCapture) return null;
  // The constant assertions keep the glyph names as literals; they would widen to plain strings
  // otherwise.
  const camera =
    media === "video"
      ? ({ glyph: "video", children: "Video", look: LOOK } as const)
      : ({ glyph: "camera", children: "Photo", look: LOOK } as const);
  const album = { glyph: "image", children: "Album", look: LOOK } as const;
  const accept = `${media}/*`;
  // Without a camera in Info, one button with a file dialog does it all, and take is never called.
  if (!Info.camera) return <FileButton {...camera} files={{ accept, capture: true, pick }} />;
  return (
    <>
      <Button {...camera} onClick={() => take(false)} />
      {!field.disableAlbum && Info.supportsNativeFileDialog && (
        <FileButton {...album} files={{ accept, pick }} />
      )}
      {!field.disableAlbum && !Info.supportsNativeFileDialog && (
        <Button {...album} onClick={() => take(true)} />
      )}
    </>
  );
});

/**
 * May stand below the component, as it is read only when that renders.
 */
const LOOK = "quiet";
