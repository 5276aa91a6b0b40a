import { observer } from "mobx-react-lite";
import type { MediaField } from "./MediaField";

interface PictureProps {
  field: MediaField;
  /** The setting that holds the address. */
  property?: string;
}

/** One of the pictures of a field on its page. */
export const Picture = observer(({ field, property = "src" }: PictureProps) => {
  const address = field.get(property);
  if (typeof address !== "string" || !address) return null;
  const shown = field.shownFor(property);
  return (
    <img
      className="media-image"
      style={shown.isVisible ? undefined : { visibility: "hidden" }}
      src={shown.address}
      alt=""
      draggable={false}
      onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
        field.pictureCame(property, address, { width, height })
      }
      onError={() => field.pictureCame(property, address)}
    />
  );
});
