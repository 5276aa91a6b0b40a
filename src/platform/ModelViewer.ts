let library: Promise<unknown> | undefined;

/** The component that draws 3D models: `<model-viewer>`, once its library is there. */
export const ModelViewer = {
  /** Loads the library with the first call. When that fails, it stays so until the page is loaded anew. */
  async ensureLibrary(): Promise<void> {
    library ??= import("@google/model-viewer");
    await library;
  },
};
