/*
 * Binds an image field to a model and lets files be dropped on the whole frame around it. `Field`
 * hands over the field it has made, and the drop handler passes the files on to that.
 */
import { useEffect, useRef } from "react";
import { ImageField } from "../../../forms/controls/media/ImageField";
import "../../../forms/controls/media/imageFieldViews";
import type { BaseField } from "../../../ui/fields/BaseField";
import { type Binding, Field } from "../../../ui/fields/Field";
import { takeFiles } from "../../../ui/gestures/takeFiles";

const SIZE = 100;

/** The picture of a channel, chosen by a click or dropped on it. */
export function PictureField<Model extends object>({ bind }: { bind: Binding<Model> }) {
  const frame = useRef<HTMLDivElement>(null);
  // A ref rather than state: the handler needs the latest field, but a new one is no reason to
  // draw again.
  const field = useRef<BaseField>(undefined);
  useEffect(() => {
    // Looks the field up at the time of the drop. Before an image field is there, a drop does
    // nothing.
    const drop = (files: File[]) => field.current instanceof ImageField && field.current.choose(files);
    return frame.current ? takeFiles(frame.current, { drop }) : undefined;
  }, []);
  return (
    <div ref={frame} className="vexo-chat-picture">
      <Field
        type="vexo-image"
        label="Channel icon"
        imageMaxWidth={SIZE}
        imageMaxHeight={SIZE}
        emptyGlyph="user"
        bind={bind}
        field={(made) => {
          field.current = made;
        }}
      />
      <p>Click on the image icon to select a photo or just drag and drop the file into the image box</p>
    </div>
  );
}
