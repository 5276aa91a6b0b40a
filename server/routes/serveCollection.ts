import type { TObject } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../base/Refusal.ts";
import { smallBody, takes } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import { onTopOf } from "../http/onTopOf.ts";
import { idForNew } from "../http/ownItems.ts";
import { sendEach } from "../http/sendLong.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Item } from "../records/Item.ts";
import type { Owned } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import type { Collection } from "../store/Collection.ts";
import { Table } from "../store/Table.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";

interface Rules<T extends Owned> {
  path: string;
  /** The members that clients may send; those that the server doesn't read need not be named. */
  body: TObject;
  /** What every item has, also when the client leaves it out. */
  defaults?: Partial<T>;
  /** Who may see the items besides administrators; everybody when not given. */
  readers?: string[];
  /** Who may change them besides administrators; everybody when not given. */
  writers?: string[];
  /** Whether an item is the caller's business at all. */
  concerns?(item: T, caller: Caller, query: Item): boolean;
  /** How many of those that concern a caller there may be, where every user makes some; each is small, too. */
  most?: number;
  /** Items of partners, which are listed too, and can't be changed. */
  shared?(caller: Caller): T[];
  /** Reads a change before it is made on top of what others have stored. */
  beforeMerging?(sent: Item, stored: T): Item;
  /** Has the last word on what is stored. */
  beforeStoring?(item: T, caller: Caller, stored: T | undefined): T;
  afterRemoving?(item: T, caller: Caller): void;
  /** Members that stay on the server. */
  hidden?: string[];
}

/** Serves the items of each tenant the usual way: GET lists, POST adds, PUT and DELETE with an id. */
export function serveCollection<T extends Owned>(
  app: Api,
  collection: Collection<T> | Table<T, "user">,
  {
    path,
    body: schema,
    defaults = {},
    readers,
    writers,
    concerns,
    most,
    shared,
    beforeMerging = (sent) => sent,
    beforeStoring,
    afterRemoving,
    hidden = [],
  }: Rules<T>,
): void {
  const limits = most ? smallBody : undefined;

  app.get(path, async ({ caller, query }, reply) => {
    if (readers) caller.mustHave(...readers);
    const own = itemsOf(caller).filter((item) => isOf(item, caller, query));
    return sendEach(reply, app.store, [...own, ...(shared?.(caller) ?? [])], shown);
  });

  app.post(path, takes(schema, limits), async (request) => {
    const id = idForNew(request);
    const earlier = collection.get(id);
    if (!earlier && most) mustLeaveRoom(request.caller, most);
    return shown(store(request.caller, onTopOf(earlier, request.body), earlier, id));
  });

  app.put(`${path}/:id`, takes(schema, limits), async ({ caller, body, params }) => {
    const stored = find(caller, params.id);
    return shown(store(caller, onTopOf(stored, beforeMerging(body, stored)), stored, params.id));
  });

  app.delete(`${path}/:id`, async ({ caller, params }) => {
    if (writers) caller.mustHave(...writers);
    const item = find(caller, params.id);
    collection.remove(params.id);
    afterRemoving?.(item, caller);
    return {};
  });

  function mustLeaveRoom(caller: Caller, most: number): void {
    const present = itemsOf(caller).filter((item) => isOf(item, caller));
    if (present.length >= most) throw new Refusal(400, `You can keep ${most} of these. Delete one first.`);
  }

  /** A table holds what users make for themselves. */
  function itemsOf({ userId }: Caller): T[] {
    return collection instanceof Table ? collection.by("user", userId) : collection.all();
  }

  function isOf(item: T, caller: Caller, query: Item = {}): boolean {
    return item.tenantId === caller.tenantId && (concerns?.(item, caller, query) ?? true);
  }

  function find(caller: Caller, id: string): T {
    const item = collection.get(id);
    if (!item || !isOf(item, caller)) throw new Refusal(404);
    return item;
  }

  function store(caller: Caller, body: object, stored: T | undefined, id: string): T {
    if (writers) caller.mustHave(...writers);
    mustKnowIds(app.store, caller, withoutLocalFlags(body), stored);
    const item = {
      ...withDefaults({ ...stored, ...withoutLocalFlags(body) }, defaults),
      [collection.idName]: id,
      tenantId: caller.tenantId,
      lastChange: new Date(clock.now()).toISOString(),
      // The schema and the defaults see to the members of a T.
    } as unknown as T;
    return collection.put(beforeStoring?.(item, caller, stored) ?? item);
  }

  function shown({ tenantId, ...item }: Owned): Item {
    for (const member of hidden) delete item[member];
    return item;
  }
}
