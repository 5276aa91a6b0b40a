import { drawComponents } from "../../../ui/components/ComponentView";
import { MediaBox } from "./MediaBox";
import { PhotoField } from "./PhotoField";
import { PhotoPopup } from "./PhotoPopup";
import { Picture } from "./Picture";

drawComponents(PhotoField, (field) => {
  const change = (files: File[]) => field.fire("photochange", field, files);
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
