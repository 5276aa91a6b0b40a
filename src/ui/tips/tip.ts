import { action, computed, observable, observableRef } from "mobx";
import { Delay } from "../../base/dates/Delay";
import { clamp } from "../../base/numbers/clamp";
import { windowStack } from "../windows/WindowStack";
import { cutTextAt, wholeText } from "./cutText";

const TIPPED = "[data-tip], [data-tip-markup]";
const DELAY = 400;
/** How long a tapped tip stays, in milliseconds: it may cover what is tapped next, but has to be read. */
const tappedFor = { least: 700, perCharacter: 70, most: 7000 };

/**
 * The one tip of the page: what it belongs to, and what it says there at this moment. Where a table shows only the
 * beginning of a text, it says the whole.
 */
class Tip {
  @observableRef accessor target: Element | undefined;
  @observable accessor changes = 0;
  readonly #delay = new Delay();
  #pointed: Element | undefined;
  /** What the user pressed with last; nothing since a key was used. */
  #pressedWith: string | undefined;
  readonly #observer =
    typeof MutationObserver === "undefined" ? undefined : new MutationObserver(() => this.#changed());

  @computed get content(): { value: string; isMarkup: boolean } | undefined {
    void this.changes;
    const { target } = this;
    const tipped = target?.closest(TIPPED);
    const markup = tipped?.getAttribute("data-tip-markup");
    if (markup) return { value: markup, isMarkup: true };
    const texts = [target && wholeText(target), tipped?.getAttribute("data-tip")].filter(Boolean);
    return texts.length ? { value: [...new Set(texts)].join("\n"), isMarkup: false } : undefined;
  }

  /** Follows what the user points at, taps or reaches by keyboard. Returns the function that ends this. */
  watch(page: Document): () => void {
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true };
    page.addEventListener("pointerover", (event) => this.#point(event), options);
    page.addEventListener("pointerdown", ({ pointerType }) => this.#press(pointerType), options);
    // Not "click": a disabled button has none.
    page.addEventListener("pointerup", (event) => this.#tap(event), options);
    page.addEventListener("keydown", () => this.#press(undefined), options);
    page.addEventListener("keyup", (event) => this.#explain(event), options);
    page.addEventListener("scroll", () => this.hide(), options);
    page.addEventListener("focusin", ({ target }) => this.#focus(target as Element), options);
    return () => {
      listening.abort();
      this.hide();
    };
  }

  @action
  hide(): void {
    this.#delay.cancel();
    this.#observer?.disconnect();
    this.target = undefined;
  }

  #point({ target, pointerType }: PointerEvent): void {
    if (pointerType === "touch") return;
    const element = (target instanceof Element && cutTextAt(target)) || withTip(target);
    if (element === this.#pointed) return;
    this.#pointed = element;
    this.hide();
    if (element) this.#delay.start(() => this.#show(element), DELAY);
  }

  #press(pointerType: string | undefined): void {
    this.#pressedWith = pointerType;
    this.hide();
  }

  /** A tap shows the tip for a moment. */
  #tap({ target, pointerType }: PointerEvent): void {
    if (pointerType !== "touch") return;
    const cutText = target instanceof Element ? cutTextAt(target) : undefined;
    // A tap on what is there to be pressed asks for no tip.
    const element = cutText && getComputedStyle(cutText).cursor !== "pointer" ? cutText : withTip(target);
    if (!element) return;
    this.#showUnlessOpened(element, 50, () => {
      const { least, perCharacter, most } = tappedFor;
      const reading = (this.content?.value.length ?? 0) * perCharacter;
      this.#delay.start(() => this.hide(), clamp(reading, least, most));
    });
  }

  #focus(target: Element): void {
    // A label says what help there is. A pointer finds it there, the keyboard only in the field.
    const label = this.#pressedWith ? undefined : (target as Partial<HTMLInputElement>).labels?.[0];
    const element = withTip(target) ?? withTip(label);
    if (!element || !target.matches(":focus-visible")) return;
    if (!this.#pressedWith) this.#show(element);
    else if (this.#pressedWith !== "touch") this.#showUnlessOpened(element, DELAY);
  }

  /**
   * The key that was to complete an input has left the focus in it, as the value is wrong: the tip says why. In a table,
   * the keyboard may have gone to a text that is cut off.
   */
  #explain({ key, target }: KeyboardEvent): void {
    const completes = key === "Enter" || key === "Tab";
    if (!(target instanceof Element)) return;
    if (completes && target.matches("[aria-invalid=true]")) this.#focus(target);
    const cell = document.getElementById(target.getAttribute("aria-activedescendant") ?? "");
    const cutText = key.startsWith("Arrow") && cell && cutTextAt(cell);
    if (cutText) this.#delay.start(() => this.#show(cutText), DELAY);
  }

  /** A press that has opened a list or a menu is about that: the tip would cover it. */
  #showUnlessOpened(element: Element, after: number, shown?: () => void): void {
    const before = windowStack.layers.length;
    this.#delay.start(() => {
      if (windowStack.layers.length > before) return;
      this.#show(element);
      shown?.();
    }, after);
  }

  @action
  #show(element: Element): void {
    if (!element.isConnected) return;
    this.target = element;
    this.#observer?.observe(element.closest(TIPPED) ?? element, {
      attributes: true,
      attributeFilter: ["data-tip", "data-tip-markup"],
    });
  }

  @action
  #changed(): void {
    this.changes += 1;
  }
}

function withTip(target: EventTarget | null | undefined): Element | undefined {
  return (target instanceof Element && target.closest(TIPPED)) || undefined;
}

export const tip = new Tip();
