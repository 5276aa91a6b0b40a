import { action, observable, observableRef } from "mobx";
import type { Size } from "../../../../base/numbers/scale";
import { type DrawingNote, noteAt, share } from "../../../../base/templates/noteList";
import { UI } from "../../../../ui/UI";
import type { DrawingField } from "../drawing/DrawingField";

/** What the user does with the notes of a drawing while its window is open. A note is known by its number. */
export class NoteEditing {
  /** The note whose text is open to be read or typed. */
  @observable accessor open: number | undefined;
  /** Where a pin is while it is dragged. */
  @observableRef accessor dragged: { title: number; x: number; y: number } | undefined;

  constructor(readonly field: DrawingField) {}

  get notes(): readonly DrawingNote[] {
    const { dragged } = this;
    return this.field.notes.map((note) => (note.title === dragged?.title ? { ...note, ...dragged } : note));
  }

  /** The notes on a picture of the template stay as they are, too. */
  get isReadOnly(): boolean {
    return !this.field.isEditable || this.field.srcLock;
  }

  /** All texts are open all the time, unless the template wants only the numbers to be seen. */
  get hidesTexts(): boolean {
    const { notesVisibilityMode } = this.field;
    return !notesVisibilityMode || notesVisibilityMode === "collapse";
  }

  @action show(title: number): void {
    if (this.open === title) return;
    this.open = title;
    this.#dropEmpty();
  }

  @action leave(): void {
    this.open = undefined;
    this.#dropEmpty();
  }

  /** Puts a new note at a point of the picture, and opens its text. */
  add(point: { x: number; y: number }, shown: Size): void {
    const note = noteAt(point, shown, this.field.notes);
    this.field.setNotes([...this.field.notes, note]);
    this.show(note.title);
  }

  change(title: number, changes: Partial<DrawingNote>): void {
    if (this.isReadOnly) return;
    this.field.setNotes(
      this.field.notes.map((note) => (note.title === title ? { ...note, ...changes } : note)),
    );
  }

  /** The pin follows the pointer; the note has its new place only when it is let go. */
  @action drag({ title, x, y }: DrawingNote, byX: number, byY: number, { width, height }: Size): void {
    if (this.isReadOnly) return;
    this.dragged = { title, x: share(x * width + byX, width), y: share(y * height + byY, height) };
  }

  @action drop(): void {
    const { dragged } = this;
    this.dragged = undefined;
    if (dragged) this.change(dragged.title, { x: dragged.x, y: dragged.y });
  }

  async remove({ title, value }: DrawingNote): Promise<void> {
    const question = "Are you sure you want to remove the note?";
    if (value && !(await UI.confirmWarning("Delete", question))) return;
    this.field.setNotes(this.field.notes.filter((note) => note.title !== title));
  }

  /** A note without a text vanishes as soon as the user is done with it. */
  #dropEmpty(): void {
    const { notes } = this.field;
    const kept = notes.filter(({ title, value }) => value || title === this.open);
    if (!this.isReadOnly && kept.length < notes.length) this.field.setNotes(kept);
  }
}
