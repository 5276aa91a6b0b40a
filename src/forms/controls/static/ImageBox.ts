/*
 * Keeps the address of a picture and how far its loading has come. Whoever draws it reports the
 * outcome; the flag is set before the event is fired, so listeners already see the new state.
 */
import { Component, type ComponentEvents, optional, registerType, settings } from "../../../ui/Component";

const imageSettings = {
  src: optional<string>(),
  alt: optional<string>(),
  loaded: false,
  loadFailed: false,
  printSizeFactor: optional<number>(),
};

interface ImageEvents extends ComponentEvents {
  load: [];
  error: [];
}

/** A picture that belongs to the template. */
export class ImageBox extends settings(imageSettings, Component) {
  declare readonly emits: ImageEvents;

  /**
   * Both flags start over, or a new address would inherit the outcome of the old one.
   */
  setSrc(address: string | null): void {
    this.set({ src: address ?? undefined, loaded: false, loadFailed: false });
  }

  /** The picture can't be shown: its file is missing. */
  setLoadingFailed(): void {
    this.set({ loadFailed: true });
    this.fire("error");
  }

  /**
   * Without an address nothing is awaited, so this is false.
   */
  get isLoading(): boolean {
    return Boolean(this.src) && !this.loaded && !this.loadFailed;
  }

  hasLoaded(): void {
    this.set({ loaded: true });
    this.fire("load");
  }
}

registerType("image", ImageBox);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    image: typeof ImageBox;
  }
}
