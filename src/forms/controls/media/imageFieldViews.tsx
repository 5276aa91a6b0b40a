/*
 * Draws an image field in the common field frame: its picture or, without a value, a glyph. Unless
 * the field is locked, a control to choose with is added: a button that calls `takePhoto` where
 * `Info.camera` is set, else a file input.
 */
import { Info } from "../../../core/settings/Info";
import { FileInput } from "../../../ui/buttons/FileInput";
import { drawComponents } from "../../../ui/components/ComponentView";
import { fieldFrame } from "../../../ui/fields/FieldFrame";
import { Glyph } from "../../../ui/Glyph";
import { ImageField } from "./ImageField";
import "./media.css";

drawComponents(ImageField, (field) => {
  const { value, emptyGlyph, fieldLabel } = field;
  const isLocked = field.isReadOnly || field.isDisabled;
  // An empty label falls back, too, so picture and control keep a name.
  const label = fieldLabel || "Picture";
  const picture = (
    <div className="vexo-image-field">
      {value ? (
        <img className="vexo-image-field__img" src={String(value)} alt={label} />
      ) : (
        <Glyph className="vexo-image-field_icon" code={emptyGlyph} />
      )}
      {!isLocked && Info.camera && (
        <button
          type="button"
          className="media-open"
          aria-label={label}
          onClick={() => void field.takePhoto()}
        />
      )}
      {!isLocked && !Info.camera && (
        <FileInput accept="image/*" capture label={label} pick={(files) => field.choose(files)} />
      )}
    </div>
  );
  return fieldFrame(field, picture, { bare: true });
});
