import type { FastifyInstance } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import type { Caller } from "../session/Caller.ts";
import type { Collection, Item } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";
import type { Owned } from "../store/records.ts";
import { Refusal } from "./Refusal.ts";
import { withDefaults } from "./withDefaults.ts";
import { withoutLocalFlags } from "./withoutLocalFlags.ts";

interface Rules<T extends Owned> {
  path: string;
  /** What every item has; a member of another kind gives way to its default. */
  defaults?: Partial<T>;
  /** Who may see the items besides administrators; everybody when not given. */
  readers?: string[];
  /** Who may change them besides administrators; everybody when not given. */
  writers?: string[];
  /** Whether an item is the caller's business at all. */
  concerns?(item: T, caller: Caller, query: Item): boolean;
  /** Has the last word on what is stored. */
  beforeStoring?(item: T, caller: Caller, stored: T | undefined): T;
  afterRemoving?(item: T): void;
}

/** Serves the items of each tenant the usual way: GET lists, POST adds, PUT and DELETE with an id. */
export function serveCollection<T extends Owned>(
  app: FastifyInstance,
  collection: Collection<T>,
  { path, defaults = {}, readers, writers, concerns, beforeStoring, afterRemoving }: Rules<T>,
): void {
  app.get<{ Querystring: Item }>(path, async ({ caller, query }) => {
    if (readers) caller.mustHave(...readers);
    return collection.where((item) => isOf(item, caller, query)).map(shown);
  });

  app.post(path, async ({ caller, body }) => shown(store(caller, body)));

  app.put<{ Params: { id: string } }>(`${path}/:id`, async ({ caller, body, params }) =>
    shown(store(caller, body, find(caller, params.id))),
  );

  app.delete<{ Params: { id: string } }>(`${path}/:id`, async ({ caller, params }) => {
    if (writers) caller.mustHave(...writers);
    const item = find(caller, params.id);
    collection.remove(params.id);
    afterRemoving?.(item);
    return {};
  });

  function isOf(item: T, caller: Caller, query: Item = {}): boolean {
    return item.tenantId === caller.tenantId && (concerns?.(item, caller, query) ?? true);
  }

  function find(caller: Caller, id: string): T {
    const item = collection.get(id);
    if (!item || !isOf(item, caller)) throw new Refusal(404);
    return item;
  }

  function store(caller: Caller, body: unknown, stored?: T): T {
    if (writers) caller.mustHave(...writers);
    const item = {
      ...withDefaults({ ...stored, ...withoutLocalFlags(body) }, defaults),
      [collection.idName]: stored ? collection.idOf(stored) : newId(),
      tenantId: caller.tenantId,
      lastChange: new Date(clock.now()).toISOString(),
      // `defaults` gave every member that a T must have its kind.
    } as unknown as T;
    return collection.put(beforeStoring?.(item, caller, stored) ?? item);
  }
}

function shown({ tenantId, ...item }: Owned): Item {
  return item;
}
