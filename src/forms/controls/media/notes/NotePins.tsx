/*
 * Lays the pins and texts of a drawing's notes over it and turns what the user does there into
 * calls on one shared NoteEditing. That object knows which note is open and where a dragged pin
 * is, and the components draw again when this changes. A click on a pin opens its text, and typing
 * or letting go of a pin writes to the field.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import type { DrawingNote } from "../../../../base/templates/noteList";
import { Glyph } from "../../../../ui/Glyph";
import { watchPress } from "../../../../ui/gestures/watchPress";
import type { NoteEditing } from "./NoteEditing";
import { pinStyle, textStyle } from "./notePlace";
import "./notes.css";
import { useTextsApart } from "./useTextsApart";

interface NoteProps {
  note: DrawingNote;
  editing: NoteEditing;
}

/** The notes on the picture that they stand in: pins to drag, with texts to read or type. */
export const NotePins = observer(({ editing }: { editing: NoteEditing }) => {
  const pins = useRef<HTMLDivElement>(null);
  // The texts are placed again after a render of this component. It reads the open number and the
  // notes below, so opening a text or dragging a pin brings that about.
  useTextsApart(pins);
  return (
    <div ref={pins} className="vexo-notes" data-open={editing.open}>
      {editing.notes.map((note) => (
        <Note key={note.title} note={note} editing={editing} />
      ))}
    </div>
  );
});

const Note = observer(({ note, editing }: NoteProps) => {
  const isOpen = editing.open === note.title;
  return (
    <div className={isOpen ? "vexo-note open" : "vexo-note"}>
      <Pin note={note} editing={editing} />
      {(isOpen || !editing.hidesTexts) && <NoteText note={note} editing={editing} />}
    </div>
  );
});

const Pin = observer(({ note, editing }: NoteProps) => {
  const pin = useRef<HTMLButtonElement>(null);
  const { title } = note;
  // Depends on the number, not on the note: a dragged note is a new object at every move, and
  // watching anew would lose the start of the drag.
  useEffect(() => {
    if (pin.current) return dragPin(pin.current, title, editing);
  }, [editing, title]);
  return (
    <button
      ref={pin}
      type="button"
      data-note-pin
      className={editing.isReadOnly ? "vexo-note-handle vexo-note-handle__no-move" : "vexo-note-handle"}
      style={pinStyle(note)}
      aria-label={`Note ${title}`}
      onClick={() => editing.show(title)}
    >
      {title}
    </button>
  );
});

function dragPin(pin: HTMLElement, title: number, editing: NoteEditing): () => void {
  let start: DrawingNote | undefined;
  const end = () => {
    start = undefined;
    editing.drop();
  };
  return watchPress(pin, {
    press: (event) => event.stopPropagation(), // the picture beneath stays where it is
    drag({ byX, byY }) {
      // Taken from the field, which keeps the old place until the drop, since byX and byY count
      // from the press. With x at 0.5 on a picture 400 pixels wide, a byX of 40 leads to 240 of
      // 400.
      start ??= editing.field.notes.find((note) => note.title === title);
      const picture = pin.offsetParent as HTMLElement | null;
      if (start && picture)
        editing.drag(start, byX, byY, { width: picture.offsetWidth, height: picture.offsetHeight });
    },
    end,
    cancel: end,
  });
}

const NoteText = observer(({ note, editing }: NoteProps) => {
  const { title, value } = note;
  const { isReadOnly } = editing;
  return (
    <div className="vexo-note-text-wrap" data-note-text style={textStyle(note)}>
      {/* As large as its text, which stands in it a second time. */}
      <div className="vexo-note-size" data-text={value}>
        <textarea
          className="vexo-note-text"
          aria-label={`Text of note ${title}`}
          rows={1}
          // biome-ignore lint/a11y/noAutofocus: it was opened to be typed in
          autoFocus={!isReadOnly && editing.open === title}
          readOnly={isReadOnly}
          value={value}
          onFocus={() => editing.show(title)}
          onKeyDown={(event) => {
            if (event.key !== "Escape") return;
            event.preventDefault(); // the window stays
            // This also removes the note if it is still without a text.
            editing.leave();
          }}
          onChange={({ currentTarget }) => {
            const { value, parentElement } = currentTarget;
            // Set at once, not left to the next render: the wrapper gets its size from this copy,
            // and the line below would else measure the room of the old text.
            if (parentElement) parentElement.dataset.text = value;
            editing.change(title, { value, h: currentTarget.offsetHeight, w: currentTarget.offsetWidth });
          }}
        />
      </div>
      {!isReadOnly && (
        <button
          type="button"
          className="vexo-note-remove"
          aria-label="Delete"
          data-tip="Delete"
          onClick={() => void editing.remove(note)}
        >
          <Glyph code="trash" />
        </button>
      )}
    </div>
  );
});
