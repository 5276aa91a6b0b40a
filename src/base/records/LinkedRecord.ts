import { observableRef, reaction } from "mobx";
import { reportFailure } from "../events/reportFailure";
import type { Entity } from "./Entity";

/** The record of an id that can change. It is read anew each time it does. */
export class LinkedRecord<R extends Entity> {
  /** None while there is no id, and until its record has come. */
  @observableRef accessor record: R | undefined;
  #id: string | undefined;

  constructor(id: () => string | undefined, read: (id: string) => Promise<R>, until?: AbortSignal) {
    reaction(id, (next) => void this.#follow(next, read), { fireImmediately: true, signal: until });
  }

  async #follow(id: string | undefined, read: (id: string) => Promise<R>): Promise<void> {
    this.#id = id;
    this.#show(undefined);
    try {
      const record = id === undefined ? undefined : await read(id);
      if (this.#id === id) this.#show(record); // another id may have come meanwhile
    } catch (error) {
      reportFailure(error);
    }
  }

  #show(record: R | undefined): void {
    this.record = record;
  }
}
