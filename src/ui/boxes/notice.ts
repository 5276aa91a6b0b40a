import { action, observable, observableRef } from "mobx";
import { Delay } from "../../base/dates/Delay";
import type { Icon } from "../icons";

const SHOWN_FOR = 3000;
const FADES_FOR = 500;

interface Message {
  markup: string;
  glyph?: Icon;
  /** It stays until somebody closes it. */
  stays?: boolean;
}

/** The short message over the page. There is one at a time; a newer one takes its place. */
class Notice {
  @observableRef accessor message: Message | undefined;
  @observable accessor fading = false;
  /** What was highlighted or opened since the message came: most likely what it speaks of. */
  @observableRef accessor subject: Element | undefined;
  /** The message that stays, also while another one covers it. */
  #kept: Message | undefined;
  readonly #delay = new Delay();

  @action
  show(message: Message): void {
    this.message = message;
    this.fading = false;
    this.subject = undefined;
    if (message.stays) this.#kept = message;
    if (message.stays) this.#delay.cancel();
    else this.#delay.start(() => this.#fadeTo(this.#kept), SHOWN_FOR);
  }

  @action
  keepClearOf(subject: Element): void {
    if (this.message) this.subject = subject;
  }

  fade(): void {
    this.#fadeTo(undefined);
  }

  /** What the message that stays says is no longer so. */
  dropKept(): void {
    if (this.message?.stays) this.fade();
    else this.#kept = undefined;
  }

  @action
  #fadeTo(next: Message | undefined): void {
    this.#kept = next;
    this.fading = true;
    this.#delay.start(() => (next ? this.show(next) : this.#remove()), FADES_FOR);
  }

  @action
  #remove(): void {
    this.message = undefined;
    this.subject = undefined;
  }
}

export const notice = new Notice();
