import { naming } from "../../base/transfer/http";
import { recordSince, withChanges } from "../../base/values/applyChange";
import { nanoId } from "../../base/values/ids";
import { Request } from "../../core/requests/Request";

type Item = Record<string, unknown>;

interface Outcome {
  /** The ids that new items got, as members, by the items' places in the edited list. */
  created: Map<number, Item>;
  failures: unknown[];
}

export function isItemList(value: unknown): value is Item[] {
  return (
    Array.isArray(value) && value.every((item) => item && typeof item === "object" && !Array.isArray(item))
  );
}

/** A list on the server whose items are saved one by one. What has been saved once isn't sent again. */
export class RawList {
  /** What the server holds, by id. */
  readonly #baseline: Map<unknown, Item>;
  /** JSON texts by id. An answer differs from what was sent: the server adds members of its own. */
  readonly #sent = new Map<unknown, string>();
  /** Items by id that the server may have, although no answer says so. */
  readonly #unanswered = new Map<unknown, Item[]>();
  /** With its place, it names a new item: whatever is changed before that is sent again, it is made once. */
  readonly #key = nanoId();

  constructor(
    readonly path: string,
    readonly idProperty: string,
    items: Item[],
  ) {
    this.#baseline = new Map(items.map((item) => [item[idProperty], item]));
  }

  get items(): Item[] {
    return [...this.#baseline.values()];
  }

  /** Anything but a list would delete every item, and a copy that has kept its id would overwrite its original. */
  accepts(edited: unknown): edited is Item[] {
    if (!isItemList(edited)) return false;
    const ids = edited.map((item) => item[this.idProperty]).filter((id) => this.#baseline.has(id));
    return new Set(ids).size === ids.length;
  }

  /** Sends all differences at once, and takes over those that succeed. */
  async save(edited: Item[]): Promise<Outcome> {
    const { idProperty } = this;
    const keptIds = new Set(edited.map((item) => item[idProperty]));
    const removed = this.items.filter((item) => !keptIds.has(item[idProperty]));
    const outcome: Outcome = { created: new Map(), failures: [] };
    const note = (failure: unknown) => void outcome.failures.push(failure);
    const [, answers] = await Promise.all([
      Promise.all(removed.map((item) => this.#delete(item).catch(note))),
      Promise.all(edited.map((item, place) => this.#write(item, place)?.catch(note))),
    ]);
    for (const [place, answer] of answers.entries()) {
      if (!answer) continue;
      const id = answer[idProperty];
      if (id !== edited[place][idProperty]) outcome.created.set(place, { [idProperty]: id });
      this.#baseline.set(id, answer);
      this.#unanswered.delete(id);
      this.#sent.set(id, JSON.stringify({ ...edited[place], [idProperty]: id }));
    }
    return outcome;
  }

  #write(item: Item, place: number): Promise<Item> | undefined {
    const id = item[this.idProperty];
    const known = this.#baseline.get(id);
    const accepts = naming(this.idProperty);
    if (!known)
      return Request.post({ url: this.#urlOf(""), jsonData: item, once: `${this.#key} ${place}`, accepts });
    const text = JSON.stringify(item);
    const unanswered = this.#unanswered.get(id) ?? [];
    if (!unanswered.length && (isWritten(known, text) || text === this.#sent.get(id))) return undefined;
    this.#unanswered.set(id, [...unanswered, item]);
    const jsonData = withChanges(recordSince(known, unanswered, item), item);
    return Request.put({ url: this.#urlOf(id), jsonData, accepts });
  }

  async #delete(item: Item): Promise<void> {
    const id = item[this.idProperty];
    await Request.delete({ url: this.#urlOf(id), jsonData: item, mayBeGone: true });
    this.#baseline.delete(id);
  }

  #urlOf(id: unknown): string {
    return this.path.replace("{id}", encodeURIComponent(String(id)));
  }
}

function isWritten(item: Item, text: string): boolean {
  return JSON.stringify(item) === text;
}
