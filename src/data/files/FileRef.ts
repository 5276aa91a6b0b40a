/** A file of a document or template: a photo, a video, a drawing. It lies on the device, on the server or on both. */
export interface FileRef {
  /** In a document the data key of the component, in a template its item id. */
  key: string;
  /** Which of the component's files: the main one when absent, a video's thumbnail, a drawing's drawn layer. */
  property?: "src" | "thumbSrc" | "canvasSrc";
  /** The server's id of the file, once it is there. */
  fileId?: string | null;
  /** The file's name on the device, once it is there. */
  storeId?: string | null;
  /** Where the server's file can be fetched directly. */
  url?: string;
  /** Where a photo or video was taken: longitude, latitude. */
  location?: { coordinates: number[] };
  timestamp?: string;
  /** Where the user has yet to choose between several contents of the component: which of them it belongs to. */
  option?: number;
}
