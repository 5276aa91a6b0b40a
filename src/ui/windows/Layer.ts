/** What made a window ask to be closed. "code" stands for everything that isn't the user. */
export type CloseReason = "escape" | "outside" | "tool" | "button" | "code";

export interface LayerSettings {
  /** Asks it to close; it may refuse. Without it, neither Escape nor a press beside it does anything. */
  close?: (reason: CloseReason) => void;
  /** Also closes when something beneath it is pressed. */
  closesOutside?: boolean;
  /** Nothing beneath can be reached while it is open, and it takes the focus. */
  modal?: boolean;
  /** Takes the focus without being modal: menus. */
  takesFocus?: boolean;
  /** The element that opened it: a press there is not a press beside it. */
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
  /** The topmost element that draws it, a child of the body. Absent while it isn't drawn. */
  element: HTMLElement | undefined;
  /** What had the focus in it last: that gets it back when everything above is gone. */
  lastFocus: HTMLElement | undefined;
  /** What stood beside it in the body when it opened, other layers aside: the page beneath it. */
  page: Element[] = [];

  /** The owner is the layer that it was opened in, where there is one: it never lies above what it owns. */
  constructor(
    public settings: LayerSettings = {},
    readonly owner?: Layer,
  ) {}

  belongsTo(other: Layer): boolean {
    return this.owner === other || (this.owner?.belongsTo(other) ?? false);
  }
}
