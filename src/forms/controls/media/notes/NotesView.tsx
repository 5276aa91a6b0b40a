/*
 * Draws notes as plain pins and texts that cannot be changed; a note without a text shows its pin
 * alone.
 */
import { Fragment, useRef } from "react";
import type { DrawingNote } from "../../../../base/templates/noteList";
import { pinStyle, textStyle } from "./notePlace";
import "./notes.css";
import { useTextsApart } from "./useTextsApart";

/** All notes with their texts over a picture on its page, to be read and printed. */
export function NotesView({ notes }: { notes: readonly DrawingNote[] }) {
  const view = useRef<HTMLDivElement>(null);
  // No note is marked as open here, so the texts are placed in the order of the notes, and later
  // ones make way for earlier ones.
  useTextsApart(view);
  return (
    <div ref={view} className="vexo-notes-view">
      {notes.map((note) => (
        <Fragment key={note.title}>
          <span className="notes-view_note-handler" data-note-pin style={pinStyle(note)}>
            {note.title}
          </span>
          {note.value && (
            <span className="notes-view_note-text" data-note-text style={textStyle(note)}>
              {note.value}
            </span>
          )}
        </Fragment>
      ))}
    </div>
  );
}
