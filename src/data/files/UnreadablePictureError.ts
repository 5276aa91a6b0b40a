/** A file says that it is a picture, but the browser can't show it. */
export class UnreadablePictureError extends Error {
  constructor() {
    super("This is no picture.");
  }
}
