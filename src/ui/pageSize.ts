import { actionBound, computed, observable } from "mobx";

/** How much room the page has, without the on-screen keyboard. A view that reads it is drawn again when it changes. */
class PageSize {
  @observable accessor width = 1280;
  @observable accessor height = 800;

  constructor() {
    if (typeof window === "undefined") return;
    this.measure();
    window.addEventListener("resize", this.measure);
    window.visualViewport?.addEventListener("resize", this.measure);
  }

  /** Too narrow for things to stand side by side. */
  @computed get isSmall(): boolean {
    return this.width < 640;
  }

  /** Too low for a window's header and foot beside its content: the keyboard is open on a phone held sideways. */
  @computed get isLow(): boolean {
    return this.height < 240;
  }

  @actionBound
  measure(): void {
    const view = window.visualViewport;
    this.width = window.innerWidth;
    // Zooming in with two fingers makes the visible part smaller, not the room.
    this.height = view ? Math.round(view.height * view.scale) : window.innerHeight;
  }
}

export const pageSize = new PageSize();
