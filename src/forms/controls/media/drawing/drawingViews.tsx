/*
 * Draws a drawing field on its page: photo, layer, and the notes as texts or as a mere number. The
 * window is mounted only while the field is open, which also bounds the life of its sketch.
 */
import { drawComponents } from "../../../../ui/components/ComponentView";
import { MediaBox } from "../MediaBox";
import { NotesView } from "../notes/NotesView";
import { Picture } from "../Picture";
import { DrawingField } from "./DrawingField";
import { DrawingPopup } from "./DrawingPopup";

drawComponents(DrawingField, (field) => {
  const { notes } = field;
  // Both "collapse" and "expand" give just the number here; they differ only in the window.
  const showsTexts = field.notesVisibilityMode === "front";
  return (
    <>
      <MediaBox
        field={field}
        className={notes.length > 0 && !showsTexts ? "canvas vexo-has-notes" : "canvas"}
        label="Drawing"
        glyph={field.isEmpty && field.isEditable ? "pencil" : undefined}
        drop={(files) => field.fire("photochange", files)}
      >
        <Picture field={field} />
        <Picture field={field} property="canvasSrc" />
        {showsTexts && <NotesView notes={notes} />}
        {!showsTexts && notes.length > 0 && (
          <span className="notes-number" role="img" aria-label={`Notes: ${notes.length}`}>
            {notes.length}
          </span>
        )}
      </MediaBox>
      {field.isOpen && <DrawingPopup field={field} />}
    </>
  );
});
