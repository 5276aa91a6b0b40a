import type { Size } from "../../../../base/numbers/scale";
import { type DrawingNote, readNotes, turnNotes } from "../../../../base/templates/noteList";
import { optional, registerType, settings } from "../../../../ui/Component";
import { MediaField, type PhotoEvents } from "../MediaField";
import type { Sketch } from "./Sketch";

const drawingSettings = {
  /** The layer that is drawn on. */
  canvasSrc: optional<string | null>(),
  /** The color of new strokes. */
  color: "#000000",
  /** One of `drawingTools`; empty for the pen. */
  tool: "",
  notes: [] as readonly DrawingNote[],
  /** "collapse": only the numbers show, "expand": the texts, too, "front": the texts also on the page. */
  notesVisibilityMode: "collapse",
  /** The photo belongs to the template. */
  srcLock: false,
  canvasSrcLock: false,
  /** Counts how often others have put pictures in the field: what is drawn on begins anew. */
  replaced: 0,
};

interface DrawingEvents extends PhotoEvents {
  /** The user has drawn: the whole layer, as a PNG in a data URL. */
  canvaschange: [layer: string];
  clear: [property: "src" | "canvasSrc"];
  noteschange: [notes: readonly DrawingNote[]];
}

/** A photo with a layer to draw on, and notes pinned to it. */
export class DrawingField extends settings(drawingSettings, MediaField) {
  declare readonly emits: DrawingEvents;

  protected override readonly files = ["src", "canvasSrc"];
  protected override readonly pictures = ["src", "canvasSrc"];
  /** What is being drawn, while its window is open. */
  sketch: Sketch | undefined;

  override setSrc(address: string | null, property = "src", isNew = false): void {
    super.setSrc(address, property);
    if (!isNew) this.replaced += 1;
  }

  clearSrc(property: "src" | "canvasSrc" = "src"): void {
    this.set({ [property]: undefined });
    if (property === "canvasSrc") this.sketch?.wipe();
    this.fire("clear", property);
  }

  /** The user has drawn. */
  takeLayer(layer: string, { width, height }: Size): void {
    this.set({
      canvasSrc: layer,
      outcomes: { ...this.outcomes, canvasSrc: { address: layer, size: { width, height } } },
    });
    this.fire("canvaschange", layer);
  }

  getNotes(): readonly DrawingNote[] {
    return this.notes;
  }

  setNotes(notes: readonly DrawingNote[]): void {
    this.set({ notes });
    this.fire("noteschange", this.notes);
  }

  /** The pictures were turned a quarter to the left: what is pinned to them goes along. */
  turnNotes(): void {
    if (this.notes.length > 0) this.setNotes(turnNotes(this.notes));
  }

  override flush(): void {
    super.flush();
    this.sketch?.flush();
  }

  /** The field can be drawn on without a photo. */
  protected override get canFill(): boolean {
    return this.isEditable;
  }

  protected override write(name: string, value: unknown): void {
    super.write(name, name === "notes" ? readNotes(value) : value);
  }
}

registerType("canvas", DrawingField);

declare module "../../../../ui/components/types" {
  interface ComponentTypes {
    canvas: typeof DrawingField;
  }
}
