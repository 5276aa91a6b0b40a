/*
 * Shows the window in which a drawing is edited or looked at. For an editable field a canvas takes
 * the pointer events and passes them to a `Sketch`, which hands finished layers back to the field;
 * otherwise photo and layer are plain images. Zoom, note editing and sketch are made once per
 * mount and shared by the parts that need them. While the canvas is mounted the field holds the
 * sketch, so `field.flush()` reaches strokes that aren't stored yet.
 */
import { when } from "mobx";
import { observer } from "mobx-react-lite";
import { type MouseEvent, useEffect, useRef, useState } from "react";
import { NoteEditing } from "../notes/NoteEditing";
import { NotePins } from "../notes/NotePins";
import { MediaPopup } from "../popup/MediaPopup";
import { PictureStage } from "../popup/PictureStage";
import { PictureZoom } from "../popup/PictureZoom";
import { popupSize, tenfold, zoomLimit } from "../popup/popupSize";
import type { DrawingField } from "./DrawingField";
import { DrawingTools } from "./DrawingTools";
import { Sketch } from "./Sketch";
import "./drawing.css";

/** A drawing, as large as the screen allows: to draw on, to pin notes to, or only to be looked at. */
export const DrawingPopup = observer(({ field }: { field: DrawingField }) => {
  const [zoom] = useState(() => new PictureZoom(() => sizeOf(field), zoomLimit(field)));
  const [editing] = useState(() => new NoteEditing(field));
  // A stroke may still be waiting out its 300 ms pause; it goes to the field before listeners hear
  // of the new photo.
  const change = (files: File[]) => {
    field.flush();
    field.fire("photochange", files);
  };
  useEffect(() => () => editing.leave(), [editing]);
  return (
    <MediaPopup
      field={field}
      title="Drawing"
      tools={<DrawingTools field={field} change={change} />}
      iconsBelow={730}
      drop={change}
      press={(target) => {
        // A press inside a note must not end the editing of that note.
        if (!target.closest(".vexo-note")) editing.leave();
      }}
    >
      <PictureStage zoom={zoom} canZoom={!field.isEditable} close={() => field.close()}>
        {field.src && <img className="media-image" src={field.src} alt="" draggable={false} />}
        {field.isEditable ? (
          <DrawingCanvas field={field} zoom={zoom} editing={editing} />
        ) : (
          field.canvasSrc && <img className="media-image" src={field.canvasSrc} alt="" draggable={false} />
        )}
        <NotePins editing={editing} />
      </PictureStage>
    </MediaPopup>
  );
});

interface DrawingCanvasProps {
  field: DrawingField;
  zoom: PictureZoom;
  editing: NoteEditing;
}

const DrawingCanvas = observer(({ field, zoom, editing }: DrawingCanvasProps) => {
  const canvas = useRef<HTMLCanvasElement>(null);
  // A ref, since it only carries an answer from the press to the click that follows and needs no
  // redraw.
  const wasTyping = useRef(false);
  const [sketch] = useState(() => new Sketch(field));
  // Read while drawing, so that a change draws again and restarts the sketch below. `takeLayer`
  // doesn't raise it: the user's own strokes never restart the canvas.
  const { replaced } = field;

  // On leaving, `end` comes first: its flush may find the layer blank, and `clearSrc` then still
  // reaches the sketch through the field.
  useEffect(() => {
    field.sketch = sketch;
    return () => {
      sketch.end();
      field.sketch = undefined;
    };
  }, [field, sketch]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other pictures begin another sketch
  useEffect(
    () =>
      when(
        () => !field.isLoading && !field.initialURLs?.canvasSrc,
        () => void sketch.start(canvas.current!, zoom.fitted),
      ),
    [field, sketch, zoom, replaced],
  );

  useEffect(() => listen(canvas.current!, sketch), [sketch]);

  const addNote = ({ nativeEvent: { offsetX: x, offsetY: y } }: MouseEvent) => {
    if (field.tool === "note" && !wasTyping.current) editing.add({ x, y }, zoom.place);
  };
  return (
    <canvas
      ref={canvas}
      className="media-canvas"
      data-tool={field.tool || "pen"}
      aria-busy={!sketch.isReady}
      onPointerDown={() => {
        wasTyping.current = editing.open !== undefined; // then a press only closes that note
      }}
      onClick={addNote}
    />
  );
});

/** Not by way of React: strokes follow the pointer closely. */
function listen(canvas: HTMLCanvasElement, sketch: Sketch): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  canvas.addEventListener(
    "pointerdown",
    (event) => {
      canvas.setPointerCapture(event.pointerId); // a stroke may leave the picture and come back
      sketch.press(event);
    },
    { signal },
  );
  canvas.addEventListener("pointermove", (event) => sketch.move(event), { signal });
  // A canceled pointer must end its stroke, too, as `press` refuses a new one while another is
  // under way.
  for (const end of ["pointerup", "pointercancel"] as const)
    canvas.addEventListener(end, (event) => sketch.release(event), { signal });
  return () => listening.abort();
}

/** What was drawn without a photo fills the screen, as it did when it was drawn. */
function sizeOf(field: DrawingField) {
  const size = popupSize(field);
  return field.src ? size : tenfold(size);
}
