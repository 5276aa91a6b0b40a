import { opening } from "../gestures/opening";
import { isComposing } from "../isComposing";
import type { Layer } from "./Layer";

/** Above the page and its drawers, below what MUI opens by itself (26000). */
const LOWEST = 25_000;

/**
 * Everything that lies over the page, in the order in which it was opened: what opened later lies higher.
 * It decides which of them gets Escape, which close at a press beside them, and where the focus goes.
 */
class WindowStack {
  readonly #layers: Layer[] = [];
  #blocked = new Set<Element>();
  #pageFocus: HTMLElement | undefined;
  #lastFocus: HTMLElement | undefined;
  /** Where the focus has been, the latest place first. `undefined` stands for the page. */
  #visited: readonly (Layer | undefined)[] = [];
  #lastKey: KeyboardEvent | undefined;
  /** The last thing that was pressed is a key, not a place of the page. */
  #usesKeys = false;

  constructor(page: Document | undefined = globalThis.document) {
    if (page) this.#listen(page);
  }

  /** From the lowest to the highest. */
  get layers(): readonly Layer[] {
    return this.#layers;
  }

  open(layer: Layer): void {
    layer.page = this.#pageBeneath(layer);
    this.#layers.splice(this.#placeFor(layer), 0, layer);
    this.#arrange();
    if (layer.settings.modal) opening.done();
    const takesFocus = layer.settings.modal || layer.settings.takesFocus;
    if (takesFocus && this.#layers.at(-1) === layer) takeFocus(layer, this.#focusOptions);
  }

  remove(layer: Layer): void {
    const index = this.#layers.indexOf(layer);
    if (index < 0) return;
    if (layer.settings.modal) opening.done();
    this.#layers.splice(index, 1);
    this.#visited = this.#visited.filter((other) => other !== layer);
    this.#arrange();
    // Its element leaves the page only after this, and takes the focus with it.
    if (this.#hadFocus(layer)) queueMicrotask(() => this.#returnFocus());
  }

  /** Raises a layer above all others, with everything that belongs to it. */
  bringToFront(layer: Layer): void {
    const raised = this.#layers.filter((other) => other === layer || other.belongsTo(layer));
    const others = this.#layers.filter((other) => !raised.includes(other));
    this.#layers.splice(0, this.#layers.length, ...others, ...raised);
    this.#arrange();
  }

  /** Gives Escape to the topmost layer that takes it. Returns whether one did. No window closes beneath another. */
  escape(): boolean {
    for (const layer of this.#reachable()) {
      const { close, modal, passive, takesFocus } = layer.settings;
      close?.("escape");
      if ((close && !passive) || modal || takesFocus) return true;
    }
    return false;
  }

  /** Closes what minds a press beside it: what lies above the pressed element, down to the first modal one. */
  press(target: Element): void {
    for (const layer of this.#fromTop()) {
      const { close, closesOutside, modal, opener } = layer.settings;
      if (layer.element?.contains(target) || opener?.contains(target)) return;
      if (closesOutside) close?.("outside");
      if (modal) return;
    }
  }

  /** Gives the focus to an element, now or when the mask over it is gone. */
  focus(element: HTMLElement): void {
    this.#noteFocus(element);
    element.focus(this.#focusOptions);
  }

  /** Gives the focus to what comes in place of the element that had it last, unless that can still have it. */
  inheritFocus(heir: HTMLElement): void {
    const layer = this.layerOf(heir);
    const former = layer ? layer.lastFocus : this.#pageFocus;
    if (!former || (former !== heir && !this.#isGone(former))) return;
    if (!this.#isFocused()) this.focus(heir);
    else if (layer) layer.lastFocus = heir;
    else this.#pageFocus = heir;
  }

  /** The layer that holds an element; none when it belongs to the page. */
  layerOf(target: Node): Layer | undefined {
    return this.#fromTop().find((layer) => layer.element?.contains(target));
  }

  /** Whether a window or mask lies over an element, for as long as it is open. */
  covers(element: Element): boolean {
    return element.closest("[inert]") !== null && !this.#isGone(element);
  }

  #fromTop(): Layer[] {
    return [...this.#layers].reverse();
  }

  /** On top, with two exceptions. */
  #placeFor(layer: Layer): number {
    // What a window shows from the start is there before the window itself.
    const owned = this.#layers.findIndex((other) => other.belongsTo(layer));
    if (owned >= 0) return owned;
    const { covers, overWindows } = layer.settings;
    const holder = covers && this.layerOf(covers);
    const start = holder ? this.#layers.indexOf(holder) + 1 : 0;
    const window = this.#layers.findIndex(({ settings }, index) => index >= start && settings.modal);
    return covers && !overWindows && window >= 0 ? window : this.#layers.length;
  }

  /** From the highest to the lowest, without those that a mask covers. */
  #reachable(): Layer[] {
    const covered = new Set(this.#layers.flatMap((layer) => this.#coveredBy(layer)));
    return this.#fromTop().filter((layer) => !covered.has(layer));
  }

  /** What was opened over a masked element before the mask. */
  #coveredBy(mask: Layer): Layer[] {
    const { covers } = mask.settings;
    if (!covers) return [];
    const holder = this.layerOf(covers);
    return this.#layers.slice(holder ? this.#layers.indexOf(holder) + 1 : 0, this.#layers.indexOf(mask));
  }

  #arrange(): void {
    this.#layers.forEach((layer, index) => {
      if (layer.element) layer.element.style.zIndex = String(LOWEST + index);
    });
    const blocked = new Set(this.#layers.flatMap((layer) => this.#blockedBy(layer)));
    for (const element of this.#blocked) if (!blocked.has(element)) element.removeAttribute("inert");
    for (const element of blocked) element.setAttribute("inert", "");
    this.#blocked = blocked;
  }

  #blockedBy(layer: Layer): Element[] {
    const { covers, modal } = layer.settings;
    const beneath = modal ? this.#layers.slice(0, this.#layers.indexOf(layer)) : this.#coveredBy(layer);
    return [
      ...(modal ? layer.page : []),
      ...(covers ? [covers] : []),
      ...beneath.flatMap(({ element }) => element ?? []),
    ];
  }

  #pageBeneath({ element, settings }: Layer): Element[] {
    if (!settings.modal) return [];
    const layers = new Set(this.#layers.map((layer) => layer.element));
    const beside = [...(element?.parentElement?.children ?? [])] as HTMLElement[];
    return beside.filter((child) => child !== element && !layers.has(child) && child.id !== "ghostmsg");
  }

  #listen(page: Document): void {
    const notePress = ({ target }: PointerEvent) => {
      this.#usesKeys = false;
      this.press(target as Element);
      this.#pressMask(target as Element);
    };
    page.addEventListener("pointerdown", notePress, { capture: true });
    page.addEventListener("keydown", (event) => this.#noteKey(event), { capture: true });
    page.addEventListener("focusin", ({ target }) => this.#noteFocus(target as HTMLElement));
    page.addEventListener("keydown", (event) => {
      if (event.key !== "Escape" || event.defaultPrevented || isComposing(event)) return;
      if (this.escape()) event.preventDefault();
    });
  }

  /** What a press on a mask was aimed at lies beneath: the focus doesn't go back to where it was there. */
  #pressMask(target: Element): void {
    const { covers } = this.layerOf(target)?.settings ?? {};
    if (!covers || target.closest("button")) return;
    const holder = this.layerOf(covers);
    if (holder) holder.lastFocus = undefined;
    else this.#pageFocus = undefined;
  }

  #noteKey(event: KeyboardEvent): void {
    this.#lastKey = event;
    this.#usesKeys = true;
  }

  #noteFocus(element: HTMLElement): void {
    if (element === this.#lastFocus) return;
    this.#lastFocus = element;
    const layer = this.layerOf(element);
    if (layer) layer.lastFocus = element;
    else this.#pageFocus = element;
    this.#visit(layer);
  }

  #visit(place: Layer | undefined): void {
    this.#visited = [place, ...this.#visited.filter((other) => other !== place)];
  }

  #hadFocus({ element, settings }: Layer): boolean {
    const last = this.#lastFocus ?? null;
    return Boolean(settings.modal || element?.contains(last) || settings.covers?.contains(last));
  }

  /** Out of the page, or on a part of it that isn't shown. What only lies beneath a layer comes back. */
  #isGone(element: Element): boolean {
    if (!element.isConnected) return true;
    const hidden = element.closest("[inert]");
    if (!hidden) return false;
    return (
      !this.#blocked.has(hidden) || (hidden.parentElement !== null && this.#isGone(hidden.parentElement))
    );
  }

  /** The body and a window itself stand for nothing. What was just hidden loses the focus only when the page is drawn. */
  #isFocused(): boolean {
    const { activeElement } = document;
    return activeElement?.matches("body, [role=dialog]") === false && !this.#isGone(activeElement);
  }

  /** Safari forgets that keys are used when the focus comes from a text field, and would show no frame. */
  get #focusOptions(): FocusOptions {
    return { preventScroll: true, focusVisible: this.#usesKeys || undefined };
  }

  #returnFocus(): void {
    if (this.#isFocused()) return;
    // The Enter that has closed a window must not press the button that opened it.
    this.#lastKey?.preventDefault();
    const layer = this.#placeOfFocus();
    if (layer) takeFocus(layer, this.#focusOptions);
    else this.#pageFocus?.focus(this.#focusOptions);
  }

  /** The layer that waits for the focus, else the last one that had it, unless the page had it later. */
  #placeOfFocus(): Layer | undefined {
    const layers = this.#fromTop().filter(({ settings }) => !settings.covers);
    const modal = layers.findIndex(({ settings }) => settings.modal);
    const reachable = modal < 0 ? [...layers, undefined] : layers.slice(0, modal + 1);
    const isWaiting = ({ settings, lastFocus }: Layer) =>
      !lastFocus && (settings.modal || settings.takesFocus);
    return (
      reachable.find((place) => place && isWaiting(place)) ??
      this.#visited.find((place) => reachable.includes(place))
    );
  }
}

/** Gives the focus to what had it last, else to the window or menu itself. */
function takeFocus({ element, lastFocus }: Layer, options: FocusOptions): void {
  const wishes = [lastFocus, element?.querySelector<HTMLElement>("[role=dialog], [role=menu]"), element];
  for (const wish of wishes) {
    wish?.focus(options);
    if (wish && wish === document.activeElement) return;
  }
}

/** The one stack of the page. */
export const windowStack = new WindowStack();
