import { observer } from "mobx-react-lite";
import { useWhenBack } from "../../../core/pictures/useWhenBack";
import type { MediaField } from "./MediaField";

interface PictureProps {
  field: MediaField;
  /** The setting that holds the address. */
  property?: string;
}

/** One of the pictures of a field on its page. One that fails to load is asked for again when the line is back. */
export const Picture = observer(({ field, property = "src" }: PictureProps) => {
  const address = field.get(property);
  const shown = field.shownFor(property);
  useWhenBack(shown.hasFailed, () => field.forgetFailure(property));
  if (typeof address !== "string" || !address || shown.hasFailed) return null;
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
