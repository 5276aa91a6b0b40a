/*
 * Sends lists to devices and lets editors create, change and delete them and read their history.
 * Syncing takes the lists that the caller can see, populates them, and sends the content of those
 * whose lastChange differs from the device's. Creating and editing both lay the sent fields over a
 * list with changed and end in save, which stamps and stores it, logs the difference and updates
 * what depends on the items. The pair of lastChange and lastUpload tells a repeated upload from
 * one that is based on an older version.
 */
import { type Static, Type } from "typebox";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { renameItemsInFilters } from "../admin/itemsInFilters.ts";
import { mustBeDispensable } from "../admin/references.ts";
import { Refusal } from "../base/Refusal.ts";
import {
  anyObject,
  anything,
  flag,
  list,
  MEGABYTE,
  manyIds,
  some,
  takes,
  text,
  texts,
  withOthers,
} from "../base/schemas.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { asLongAsStored } from "../http/asLongAsStored.ts";
import { isOutdated } from "../http/isOutdated.ts";
import { datedIdForNew, idForNew, ownItem } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sendEach } from "../http/sendLong.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import { changesBetween } from "../lists/changesBetween.ts";
import { populate, withOwnItems } from "../lists/populate.ts";
import { visibleLists } from "../lists/visibleLists.ts";
import type { Item } from "../records/Item.ts";
import type { List, ListChange } from "../records/List.ts";
import { laterThan } from "../store/laterThan.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { reaches } from "../templates/dividers.ts";

const manyItems = { maxItems: 200_000 };
/**
 * Items hold items, so the schema refers to itself. The maximum applies to each array by itself,
 * not to their sum.
 */
const listItem = Type.Cyclic(
  { item: withOthers(some({ id: anything, t: anything, items: list(Type.Ref("item"), manyItems) })) },
  "item",
);
const sentList = withOthers(
  some({
    name: text,
    lastChange: text,
    valueField: flag,
    filterField: flag,
    divs: texts,
    visibleToAll: flag,
    autoPopulate: text,
    hidden: flag,
    items: list(listItem, manyItems),
    customFields: list(anyObject),
  }),
);
const listLimits = { bytes: 10 * MEGABYTE, depth: 64 };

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
    takes(some({ timestamps: Type.Record(text, text), limit: flag }), manyIds),
    async ({ caller, body: { timestamps = {}, limit = true } }, reply) => {
      // The limit is on unless it is switched off, so a request without timestamps gets nothing,
      // and one with limit false gets what the caller can see.
      const wanted = visibleLists(store, caller).filter(({ listId }) => !limit || listId in timestamps);
      const isEditor = caller.has(...editors);
      return sendEach(reply, store, wanted, (list) => {
        // A partner's list serves the partner's templates, and readers. Nobody here could change it.
        const isInVain = isEditor && list.tenantId !== caller.tenantId;
        const hidden = isInVain || !reaches(store, caller, list);
        const populated = populate(store, list);
        const { listId, lastChange } = populated;
        // Compared for equality, not for which is later, so a device with a newer time than the
        // server's gets the list as well. The time is that of the populated list, as a user's
        // leaving must reach devices too.
        return lastChange === timestamps[listId]
          ? { listId, unchanged: true, hidden }
          : { ...shown(populated), hidden };
      });
    },
  );

  app.post("/list", takes(sentList, listLimits), async (request) => {
    const { caller, body } = request;
    caller.mustHave(...editors);
    const listId = datedIdForNew(request, store.lists);
    const earlier = store.lists.get(listId);
    // The ID is taken already when a creation is sent again. If that was the list's last upload,
    // it is saved once more as an edit, which finds no differences to log.
    if (earlier) mustGoOn(earlier, request);
    const created = { ...blank, listId, tenantId: caller.tenantId, lastChange: "" };
    return save(request, changed(earlier ?? created, body), earlier);
  });

  const edit = {
    ...takes(sentList, listLimits),
    ...asLongAsStored(listLimits.bytes, (listId) => store.lists.lengthOf(listId)),
  };
  app.put("/list/:listId", edit, async (request) => {
    const old = edited(request);
    const list = withOwnItems(store, old, changed(old, request.body));
    if (isOutdated(request.body.lastChange, old)) mustGoOn(old, request);
    return save(request, list, old);
  });

  app.delete("/list/:listId", async (request) => {
    const { listId } = edited(request);
    // Has to come before the removal: it throws while something still refers to the list.
    mustBeDispensable(store, request.caller, listId);
    store.lists.remove(listId);
    return {};
  });

  app.get("/lists/:listId/logs/history", async (request, reply) => {
    const changes = store.listChanges.each("list", edited(request).listId, { descending: true });
    // Names are looked up on reading, also among former users, so the log keeps its names after
    // somebody has left.
    return sendEach(reply, store, changes, ({ timestamp, userId, items }) => ({
      timestamp,
      user: (store.users.get(userId) ?? store.formerUsers.get(userId))?.name,
      items,
    }));
  });

  /** Stores a list, and what it changes in the items. */
  function save(request: ApiRequest, list: List, old: List | undefined): Item {
    const { userId, tenantId } = request.caller;
    // Taken before the put, as the history and the filters need the items as they were.
    const before = old && populate(store, old);
    // A time equal to the earlier one would make devices believe that they have this version, even
    // if the clock was set back.
    const timestamp = laterThan(before?.lastChange);
    // Holds the same time as the list itself. Once something else changes the list, the two
    // differ, and mustGoOn no longer takes the upload for the last one.
    const lastUpload = { uploadId: idForNew(request), lastChange: timestamp };
    const saved = populate(store, store.lists.put({ ...list, lastChange: timestamp, lastUpload }));
    const items = changesBetween(before?.items ?? [], saved.items);
    if (items.length)
      store.listChanges.put({ changeId: newId(), listId: list.listId, tenantId, userId, timestamp, items });
    if (before) renameItemsInFilters(store, before, saved);
    // Added and removed items don't count here, just those that are on both sides with other
    // translations.
    if (items.some(isTranslatedAnew)) renewSearch(store, saved);
    return shown(saved);
  }

  function edited({ caller, params }: ApiRequest): List {
    caller.mustHave(...editors);
    return ownItem(store.lists, caller, params.listId, "list");
  }
}

function isTranslatedAnew({ oldItem, newItem }: ListChange["items"][number]): boolean {
  // A missing tr equals an empty one: undefined against {} is no change, {} against { de: "Offene
  // Naht" } is one.
  return Boolean(oldItem && newItem) && !isSameData(oldItem?.tr ?? {}, newItem?.tr ?? {});
}

/** Documents are also found by what their items are called in other languages. */
function renewSearch({ templates, forms }: Store, { listId }: List): void {
  const having = templates.where(({ lists }) => lists.some((each) => each.listId === listId));
  for (const { templateId } of having) forms.texts.renew(templateId);
}

/** Ends an upload that is based on an earlier version, unless that was left by itself, and only the answer was lost. */
function mustGoOn({ lastUpload, lastChange }: List, request: ApiRequest): void {
  // Both must fit: the last change came from an upload, and that upload had this request's ID.
  if (lastUpload?.lastChange === lastChange && lastUpload.uploadId === idForNew(request)) return;
  throw new Refusal(409, "Somebody else has changed this list. Discard your changes to get that version.");
}

/** A list with what a device has sent of it. */
function changed(list: List, sent: Static<typeof sentList>): List {
  const { listId, tenantId, lastChange } = list;
  // What was sent wins over what is stored, and stored fields that the device didn't send remain.
  const content = withDefaults({ ...list, ...withoutLocalFlags(sent) }, blank);
  // Put last, so that an upload can't give the list another ID, tenant or time.
  return { ...content, listId, tenantId, lastChange };
}

/**
 * Leaves out what the server notes for itself. A field added to List goes out to devices unless it
 * is named here.
 */
function shown({ tenantId, userLeftAt, userItems, lastUpload, ...list }: List): Item {
  return list;
}
