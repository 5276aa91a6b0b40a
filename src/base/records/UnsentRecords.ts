import { askBeforeLeaving } from "../page/askBeforeLeaving";
import { deviceOwner } from "../page/deviceOwner";
import type { Entity, RecordHolder } from "./Entity";

interface Unsent {
  /** Whose change it is: it is sent in nobody else's name. */
  owner: string;
  /** The server would refuse it again, unless its user changes it. */
  isRefused: boolean;
}

/** The lists of all collections that aren't empty. */
const holding = new Set<{ waiting: readonly unknown[]; sendAgain(): void }>();

interface Settings<R extends Entity> {
  send(record: R): void;
  /** What waits is the record's deletion. */
  isErased(record: Entity): boolean;
}

/** Records of one collection whose changes were to be written at once and have not arrived. */
export class UnsentRecords<R extends Entity> implements RecordHolder {
  /** Who has loaded the collection. */
  #owner = deviceOwner.current;
  readonly #unsent = new Map<Entity, Unsent>();

  constructor(readonly settings: Settings<R>) {}

  /** The collection holds the records of the present user from now on. */
  changeOwner(): void {
    this.#owner = deviceOwner.current;
  }

  /** Those of the present user, without the deleted ones. */
  get records(): R[] {
    return this.#own.filter((record) => !this.settings.isErased(record));
  }

  get #own(): R[] {
    const own = [...this.#unsent].filter(([, { owner }]) => owner === deviceOwner.current);
    return own.map(([record]) => record as R);
  }

  find(id: string): R | undefined {
    return this.#unsent.size ? this.records.find((record) => record.getId() === id) : undefined;
  }

  keep(record: R, { isRefused }: { isRefused: boolean }): void {
    const { owner = this.#owner } = this.#unsent.get(record) ?? {};
    this.#unsent.set(record, { owner, isRefused });
    record.heldBy(this);
    holding.add(this);
  }

  drop(record: Entity): void {
    if (!this.#unsent.delete(record)) return;
    record.releasedBy(this);
    if (!this.#unsent.size) holding.delete(this);
  }

  /** Those that can be sent as they are. */
  get waiting(): R[] {
    const maySend = (record: R) => !this.#unsent.get(record)?.isRefused && record.isValid;
    return this.#own.filter((record) => this.settings.isErased(record) || maySend(record));
  }

  sendAgain(): void {
    for (const record of this.waiting) this.settings.send(record);
  }

  recordChanged(record: Entity): void {
    if (!record.isNew && !record.isChanged && !this.settings.isErased(record)) this.drop(record);
  }
}

/** Whether changes of the present user wait for the line, the server or a session. */
export function isUnsentWaiting(): boolean {
  return [...holding].some(({ waiting }) => waiting.length > 0);
}

/** To be called when line, server and session are back. */
export function sendUnsent(): void {
  for (const unsent of [...holding]) unsent.sendAgain();
}

askBeforeLeaving(() => holding.size > 0);
