/*
 * Draws a video field as a box with its first frame and, while the field is open, a popup that
 * plays the video. Neither view stores a new video itself: picked files leave as `videochange` and
 * wishes to record as `takevideo`, and it is for listeners to act on them. The popup is mounted by
 * `field.isOpen`, so closing the field also takes the player away.
 */
import { observer } from "mobx-react-lite";
import { drawComponents } from "../../../../ui/components/ComponentView";
import { MediaBox } from "../MediaBox";
import { Picture } from "../Picture";
import { CaptureButtons } from "../popup/CaptureButtons";
import { MediaPopup } from "../popup/MediaPopup";
import { VideoField } from "./VideoField";

drawComponents(VideoField, (field) => {
  const change = (files: File[]) => field.fire("videochange", files);
  // An empty box invites to record only where the field can capture; else it has no glyph.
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

/** Plays a video, as large as the screen allows, and lets the user make another one. */
const VideoPopup = observer(({ field }: { field: VideoField }) => {
  // Without a `src` the popup still opens with its tools, just without a player.
  const { src, thumbSrc } = field;
  const change = (files: File[]) => field.fire("videochange", files);
  const take = (fromAlbum: boolean) => field.fire("takevideo", fromAlbum);
  // Only a click on the bare stage closes the popup: one on the player has another `target`, so
  // its controls stay usable.
  return (
    <MediaPopup
      field={field}
      title="Video"
      tools={<CaptureButtons field={field} media="video" take={take} pick={change} />}
      iconsBelow={420}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape and the Close button */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the same */}
      <div
        className="vexo-popup_body media-stage vexo-videopopup"
        onClick={({ target, currentTarget }) => target === currentTarget && field.close()}
      >
        {src && (
          // biome-ignore lint/a11y/useMediaCaption: users record these, and nobody writes captions
          <video
            className="vexo-videopopup_video"
            src={src}
            poster={thumbSrc ?? undefined}
            autoPlay
            controls
            loop
            playsInline
          />
        )}
      </div>
    </MediaPopup>
  );
});
