/** What made a window ask to be closed. "code" stands for everything that isn't the user. */
export type CloseReason = "escape" | "outside" | "tool" | "button" | "code";

export interface LayerSettings {
  /** Asks the layer to close; it may refuse. Without it, neither Escape nor a press beside it does anything. */
  close?: (reason: CloseReason) => void;
  /** The layer also closes when something beneath it is pressed. */
  closesOutside?: boolean;
  /** Nothing beneath can be reached while the layer is open, and it takes the focus. */
  modal?: boolean;
  /** Takes the focus without being modal: menus. */
  takesFocus?: boolean;
  /** The element that opened the layer: a press there is not a press beside it. */
  opener?: Element | null;
  /** Masks: the element that can't be reached while it is open, nor the panels and menus opened over it before. */
  covers?: Element;
  /** Masks: also covers the modal windows that are open. Else they go on undisturbed. */
  overWindows?: boolean;
  /** Tips: Escape closes them and goes on to what lies beneath. */
  passive?: boolean;
}

/** A window, mask, popup, menu or tip on the window stack. */
export class Layer {
  /** The layer's topmost element, a child of the body. Absent while the layer isn't drawn. */
  element: HTMLElement | undefined;
  /** The element in the layer that had the focus last, and gets it back when everything above is gone. */
  lastFocus: HTMLElement | undefined;
  /** What stood beside the layer in the body when it opened, other layers aside: the page beneath it. */
  page: Element[] = [];

  /** The owner is the layer that this one was opened in, if any. An owner never lies above what it owns. */
  constructor(
    public settings: LayerSettings = {},
    readonly owner?: Layer,
  ) {}

  belongsTo(other: Layer): boolean {
    return this.owner === other || (this.owner?.belongsTo(other) ?? false);
  }
}
