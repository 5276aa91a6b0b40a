import { type Static, Type } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { anyObject, anything, flag, list, megabyte, some, takes, text, texts } from "../http/schemas.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import { changesBetween } from "../lists/changesBetween.ts";
import type { List, ListItem } from "../lists/List.ts";
import { visibleLists } from "../lists/visibleLists.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { Item } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";

const listItem = Type.Cyclic(
  { item: some({ id: anything, t: anything, items: list(Type.Ref("item")) }) },
  "item",
);
const sentList = some({
  name: text,
  divs: texts,
  visibleToAll: flag,
  autoPopulate: text,
  items: list(listItem),
  customFields: list(anyObject),
});
const listLimits = { bytes: 32 * megabyte, depth: 64 };

const editors = ["ListAdmin", "TemplateDesign"];

const blank: Pick<List, "name" | "divs" | "visibleToAll" | "items"> = {
  name: "",
  divs: [],
  visibleToAll: false,
  items: [],
};

/** The tenant's lists, which devices keep for the templates that name them. */
export function listRoutes(app: Api, { store }: Server): void {
  app.post(
    "/list/sync",
    takes(some({ timestamps: Type.Record(text, text), limit: flag })),
    async ({ caller, body: { timestamps = {}, limit = true } }) =>
      visibleLists(store, caller)
        .filter(({ listId }) => !limit || listId in timestamps)
        .map(populate)
        .map((list) => {
          const hidden = !isFor(list, caller);
          const { listId, lastChange } = list;
          return lastChange <= (timestamps[listId] ?? "")
            ? { listId, unchanged: true, hidden }
            : { ...shown(list), hidden };
        }),
  );

  app.post("/list", takes(sentList, listLimits), async ({ caller, body }) => save(caller, body, newId()));

  app.put("/list/:listId", takes(sentList, listLimits), async (request) => {
    const list = edited(request);
    const saved = save(request.caller, request.body, list.listId, list);
    const items = changesBetween(list.items, store.lists.get(list.listId)?.items ?? []);
    const { userId, tenantId } = request.caller;
    if (items.length)
      store.listChanges.put({
        changeId: newId(),
        listId: list.listId,
        tenantId,
        userId,
        timestamp: new Date(clock.now()).toISOString(),
        items,
      });
    return saved;
  });

  app.delete("/list/:listId", async (request) => {
    store.lists.remove(edited(request).listId);
    return {};
  });

  app.get("/lists/:listId/logs/history", async (request) => {
    const { listId } = edited(request);
    return store.listChanges
      .by("list", listId, { descending: true })
      .map(({ timestamp, userId, items }) => ({ timestamp, user: store.users.get(userId)?.name, items }));
  });

  function save(caller: Caller, body: Static<typeof sentList>, listId: string, old?: List): Item {
    caller.mustHave(...editors);
    const sent = withDefaults({ ...old, ...withoutLocalFlags(body) }, blank);
    const lastChange = new Date(clock.now()).toISOString();
    return shown(populate(store.lists.put({ ...sent, listId, tenantId: caller.tenantId, lastChange })));
  }

  function edited({ caller, params }: ApiRequest): List {
    caller.mustHave(...editors);
    const list = store.lists.get(params.listId);
    if (list?.tenantId !== caller.tenantId || !list)
      throw new Refusal(404, "This list doesn't exist any more.");
    return list;
  }

  /** Some lists hold the company's users, as they are at the moment. */
  function populate(list: List): List {
    if (list.autoPopulate !== "users" && list.autoPopulate !== "usernames") return list;
    const users = store.users.where((user) => user.tenantId === list.tenantId && !user.del);
    const items = users.map(
      ({ userId, name, email, userName }): ListItem =>
        list.autoPopulate === "users"
          ? { id: userId, t: `${name} <${email}>`, v: userId }
          : { id: userId, t: userName },
    );
    const times = users.map((user) => String(user.updatedAt ?? ""));
    return { ...list, items, lastChange: [list.lastChange, ...times].sort().at(-1) ?? list.lastChange };
  }
}

function isFor({ divs, tenantId }: List, caller: Caller): boolean {
  const own = caller.user.divs;
  return (
    tenantId !== caller.tenantId || !divs.length || !own.length || divs.some((name) => own.includes(name))
  );
}

function shown({ tenantId, ...list }: List): Item {
  return list;
}
