import { observer } from "mobx-react-lite";
import { Button } from "../../../../ui/buttons/Button";
import type { DrawingField } from "../drawing/DrawingField";
import type { PhotoField } from "../PhotoField";

interface RotateButtonProps {
  field: PhotoField | DrawingField;
  /** Done before and with the turn. */
  onRotate: () => void;
}

/**
 * Turns a picture a quarter to the left. Not while only a reduced one is there, which would replace the full one, and
 * not while a file is missing, which would stay unturned beneath its drawing.
 */
export const RotateButton = observer(({ field, onRotate }: RotateButtonProps) => (
  <Button
    look="quiet"
    glyph="arrow-rotate-left"
    disabled={!field.loaded || field.loadFailed || field.initialURLs !== undefined}
    onClick={() => {
      onRotate();
      field.fire("rotate");
    }}
  >
    Rotate
  </Button>
));
