import { observable } from "mobx";

/** Which of several cards is shown. Whoever asks for another one can be refused. */
export class ActiveCard {
  @observable accessor id: string | undefined;

  /** Asked before another card is shown; it may ask the user. */
  mayLeave: (next: string, now: string | undefined) => boolean | Promise<boolean> = () => true;

  constructor(id?: string) {
    this.id = id;
  }

  /** Returns whether that card is shown now. */
  show = async (next: string): Promise<boolean> => {
    const now = this.id;
    if (next === now) return true;
    if (!(await this.mayLeave(next, now)) || this.id !== now) return false;
    this.id = next;
    return true;
  };
}
