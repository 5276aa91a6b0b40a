import { Fragment } from "react";
import type { DrawingNote } from "./noteList";
import { pinStyle, textStyle } from "./notePlace";
import "./notes.css";

/** All notes with their texts over a picture on its page, to be read and printed. */
export function NotesView({ notes }: { notes: readonly DrawingNote[] }) {
  return (
    <div className="vexo-notes-view">
      {notes.map((note) => (
        <Fragment key={note.title}>
          <span className="notes-view_note-handler" style={pinStyle(note)}>
            {note.title}
          </span>
          {note.value && (
            <span className="notes-view_note-text" style={textStyle(note)}>
              {note.value}
            </span>
          )}
        </Fragment>
      ))}
    </div>
  );
}
