import { Component, optional, registerType, settings } from "../../../ui/Component";
import type { DrawingControl, DrawingNote } from "../controls";

const mediaSettings = {
  src: optional<string | null>(),
  canvasSrc: optional<string | null>(),
  thumbSrc: optional<string | null>(),
  loaded: false,
  loadFailed: false,
  naturalWidth: 0,
  naturalHeight: 0,
  notes: [] as readonly DrawingNote[],
};

/** A photo, drawing or video as far as the form needs it. */
export class MediaStandIn extends settings(mediaSettings, Component) implements DrawingControl {
  /** What the form showed in it, in order. */
  readonly shown: string[] = [];

  setSrc(address: string | null, property = "src", isNew = false): void {
    this.set({ [property]: address });
    this.shown.push(isNew ? `new ${property}` : property);
    // A new drawing takes the place of a missing photo.
    if (property !== "canvasSrc" || !isNew || !this.loadFailed) return;
    this.set({ src: undefined, loadFailed: false });
    this.fire("clear", this, "src");
  }

  setLoadingFailed(): void {
    this.set({ loadFailed: true });
  }

  getNotes(): readonly DrawingNote[] {
    return this.notes;
  }
}

for (const type of ["photofield", "canvas", "video"]) registerType(type, MediaStandIn);
