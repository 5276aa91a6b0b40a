/*
 * Draws a photo field on its page and, while the field is open, a window with the large photo.
 * Files that are picked or dropped, on the page or in the window, take the same path: they are
 * fired as "photochange" on the field, and nothing here stores them.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { drawComponents } from "../../../ui/components/ComponentView";
import { MediaBox } from "./MediaBox";
import { PhotoField } from "./PhotoField";
import { Picture } from "./Picture";
import { CaptureButtons } from "./popup/CaptureButtons";
import { MediaPopup } from "./popup/MediaPopup";
import { PictureStage } from "./popup/PictureStage";
import { PictureZoom } from "./popup/PictureZoom";
import { popupSize, zoomLimit } from "./popup/popupSize";
import { RotateButton } from "./popup/RotateButton";

drawComponents(PhotoField, (field) => {
  const change = (files: File[]) => field.fire("photochange", files);
  return (
    <>
      <MediaBox
        field={field}
        className="photofield"
        label="Photo"
        glyph={field.isEmpty && field.canCapture ? "camera" : undefined}
        files={{ accept: "image/*", capture: true, pick: change }}
        drop={change}
      >
        <Picture field={field} />
      </MediaBox>
      {field.isOpen && <PhotoPopup field={field} />}
    </>
  );
});

/** One photo, as large as the screen allows, with everything that can be done with it. */
const PhotoPopup = observer(({ field }: { field: PhotoField }) => {
  // Made once and kept in state, so that the zoom outlasts later renders. The size is passed as a
  // function, to be asked for again when the zoom needs it.
  const [zoom] = useState(() => new PictureZoom(() => popupSize(field), zoomLimit(field)));
  const change = (files: File[]) => field.fire("photochange", files);
  const take = (fromAlbum: boolean) => {
    // The window closes for the camera but stays open behind the album.
    field.fire("takephoto", fromAlbum);
    if (!fromAlbum) field.close();
  };
  // The toolbar shows these only while the field is editable. Rotating resets the very zoom that
  // the stage below draws with.
  const tools = (
    <>
      <CaptureButtons field={field} media="image" take={take} pick={change} />
      <RotateButton field={field} onRotate={() => zoom.reset()} />
    </>
  );
  return (
    <MediaPopup field={field} title="Photo" tools={tools} iconsBelow={420} drop={change}>
      <PictureStage zoom={zoom} canZoom close={() => field.close()}>
        {field.src && <img className="media-image" src={field.src} alt="" draggable={false} />}
      </PictureStage>
    </MediaPopup>
  );
});
