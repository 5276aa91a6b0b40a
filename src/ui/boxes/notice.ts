import { action, observable, observableRef } from "mobx";
import { clock, type Timer } from "../../base/dates/clock";
import type { Icon } from "../icons";

const shownFor = 3000;
const fadesFor = 500;

interface Message {
  markup: string;
  glyph?: Icon;
}

/** The short message over the page. There is one at a time; a newer one takes its place. */
class Notice {
  @observableRef accessor message: Message | undefined;
  @observable accessor fading = false;
  #timer: Timer | undefined;

  @action
  show(message: Message): void {
    clock.clearTimeout(this.#timer);
    this.message = message;
    this.fading = false;
    this.#timer = clock.setTimeout(() => this.fade(), shownFor);
  }

  @action
  fade(): void {
    clock.clearTimeout(this.#timer);
    this.fading = true;
    this.#timer = clock.setTimeout(() => this.#remove(), fadesFor);
  }

  @action
  #remove(): void {
    this.message = undefined;
  }
}

export const notice = new Notice();
