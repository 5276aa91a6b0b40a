import { drawComponents } from "../../../../ui/components/ComponentView";
import { MediaBox } from "../MediaBox";
import { Picture } from "../Picture";
import { VideoField } from "./VideoField";
import { VideoPopup } from "./VideoPopup";

drawComponents(VideoField, (field) => {
  const change = (files: File[]) => field.fire("videochange", field, files);
  const emptyGlyph = field.canCapture ? "video" : undefined;
  return (
    <>
      <MediaBox
        field={field}
        className="video"
        label="Video"
        glyph={field.isEmpty ? emptyGlyph : "play"}
        files={{ accept: "video/*", capture: true, pick: change }}
        opensWithFiles
      >
        <Picture field={field} property="thumbSrc" />
      </MediaBox>
      {field.isOpen && <VideoPopup field={field} />}
    </>
  );
});
