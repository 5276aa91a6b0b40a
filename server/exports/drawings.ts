import { type DrawingNote, readNotes } from "../../src/base/templates/noteList.ts";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import type { FileRef } from "../records/FormContent.ts";

/** A picture, by the names of its files. */
export interface Drawing {
  fileId: string;
  /** What is drawn on it, in a picture of its own. */
  layerId?: string;
  /** What stands for a video where it can't be played. */
  previewId?: string;
  /** Nothing lies below what is drawn, as with a signature. */
  isLayer?: boolean;
  notes?: readonly DrawingNote[];
}

/**
 * The picture that the files of a field make. A signature is a layer without a picture below it, unless the template has put
 * one there.
 */
export function drawingIn(files: readonly FileRef[], notes: unknown): Drawing | undefined {
  const named = (wanted: string) => files.find(({ property = "src" }) => property === wanted)?.fileId;
  const [picture, layerId, previewId] = ["src", "canvasSrc", "thumbSrc"].map(named);
  const pinned = { notes: readNotes(tryParseJson(String(notes))) };
  if (picture) return { fileId: picture, layerId, previewId, ...pinned };
  return layerId ? { fileId: layerId, isLayer: true, ...pinned } : undefined;
}
