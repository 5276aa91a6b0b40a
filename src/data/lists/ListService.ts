import { loaded } from "../../base/records/records";
import { naming, RequestError } from "../../base/transfer/http";
import { changesBetween } from "../../base/values/applyChange";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { neededByForms } from "../documents/neededByForms";
import { idOfCopy } from "../heldFor";
import { Templates } from "../templates/Templates";
import { type Contested, joinLists, type ListContent } from "./joinLists";
import { List } from "./List";
import { Lists } from "./Lists";

/** A list as the server sends it. */
type AnsweredList = { listId: string; unchanged?: boolean; hidden?: boolean } & Record<string, unknown>;

/** Says whose changes stay; nothing calls the upload off. */
type Choose = (contested: readonly Contested[]) => Promise<keyof Contested | undefined>;

const NEVER = "0001-01-01T00:00:00Z";
const SYNC_TIMEOUT = 60_000;

/** What the server gets of a list. */
const uploaded = [
  "divs",
  "name",
  "valueField",
  "filterField",
  "visibleToAll",
  "lastChange",
  "autoPopulate",
  "customFields",
  "items",
];

/** Keeps the device's lists in step with the server. Each operation asks for the sign-in first. */
export const ListService = {
  /** When each list that the device's templates use was last changed, as far as the device knows. */
  getTimestamps(): Record<string, string> {
    const used = Templates.records.flatMap(({ lists }) => lists).filter(({ type }) => type === "user");
    return Object.fromEntries(
      used.map(({ listId }) => [listId, Lists.findBy("listId", listId)?.lastChange || NEVER]),
    );
  },

  /** Takes over the server's lists: those that templates use, or with `fullSync` all of them. */
  async sync({ fullSync = false } = {}): Promise<void> {
    await Account.ensureLogin();
    const known = Lists.records.filter(({ phantom }) => !phantom);
    const answer = await fetchLists({ timestamps: ListService.getTimestamps(), limit: !fullSync });
    Lists.batch(() => {
      for (const list of answer) takeOver(list);
      const answered = new Set(answer.map(({ listId }) => listId));
      const gone = known.filter(({ listId, dirty }) => !dirty && !answered.has(listId ?? ""));
      const needed = neededByForms();
      Lists.remove(gone.filter((list) => !needed.has(list)));
      for (const list of gone.filter((each) => needed.has(each))) list.set({ hidden: true });
    });
  },

  /**
   * Sends a list and takes over what the server made of it. What is edited meanwhile stays, still to be sent. What others
   * have changed in it is joined with the changes made here; `choose` says whose stay where both exclude each other. A list
   * that others have deleted is made anew if `renews` says so.
   */
  async upload(list: List, choose: Choose, renews: () => Promise<boolean>): Promise<void> {
    await Account.ensureLogin();
    list.set({ uploadId: list.uploadId ?? crypto.randomUUID() });
    try {
      await send(list);
    } catch (error) {
      const status = error instanceof RequestError ? error.status : undefined;
      const maySendAgain =
        (status === 409 && (await joinChanges(list, choose))) ||
        (status === 404 && (await beginAnew(list, renews)));
      if (!maySendAgain) throw error;
      // Somebody may have changed it again while the user was asked.
      await ListService.upload(list, choose, renews);
    }
  },

  /** Takes the server's version in place of a changed list. When that can't be had, the changed one stays. */
  async discardChanges(list: List): Promise<void> {
    await Account.ensureLogin();
    Lists.remove(list);
    try {
      await ListService.sync({ fullSync: true });
    } catch (error) {
      if (!Lists.findBy("listId", list.listId)) Lists.add(list.copy());
      throw error;
    }
  },

  /** Deletes a list on the server, then on the device. */
  async remove(list: List): Promise<void> {
    await Account.ensureLogin();
    await Request.delete(`list/${list.listId}`);
    Lists.remove(list);
  },
};

async function send(list: List): Promise<void> {
  const jsonData = list.toStored(uploaded);
  const sent = JSON.stringify(jsonData);
  const { id, key, uploadId = "" } = list;
  const options = { jsonData, accepts: naming("listId"), leftToCaller: true };
  const answer =
    list.phantom || !list.listId
      ? await Request.post<AnsweredList>({ ...options, url: "list/", once: { key: id ?? key } })
      : await Request.put<AnsweredList>({ ...options, url: `list/${list.listId}`, once: { key: uploadId } });
  const isEdited = JSON.stringify(list.toStored(uploaded)) !== sent;
  const { listId, lastChange, ...content } = valuesOf(answer);
  // After a lost answer, a synchronization may have brought the same list.
  Lists.remove(Lists.records.filter((other) => other !== list && other.listId === listId));
  list.setByName({
    listId,
    lastChange,
    phantom: false,
    uploadId: undefined,
    ...(isEdited
      ? { changedFrom: changesBetween(contentOf(loaded(List, answer)), contentOf(list)) }
      : { ...content, dirty: false, changedFrom: undefined }),
  });
}

/** Bases the changes made here on the server's present version. Returns whether that was possible. */
async function joinChanges(list: List, choose: Choose): Promise<boolean> {
  const { listId, changedFrom } = list;
  if (!listId || !changedFrom) return false;
  const answer = await fetchList(listId);
  if (!answer) return false;
  const { lastChange } = valuesOf(answer);
  if (lastChange === list.lastChange) return false;
  const theirs = contentOf(loaded(List, answer));
  const join = (preferred: keyof Contested) => {
    const mine = contentOf(list);
    return joinLists({ ...mine, ...changedFrom }, mine, theirs, preferred);
  };
  let joined = join("mine");
  if (joined?.contested.length) {
    const preferred = await choose(joined.contested);
    if (!preferred) return Promise.reject();
    joined = join(preferred);
  }
  if (!joined) return false;
  const { content } = joined;
  list.setByName({ ...content, lastChange, changedFrom: changesBetween(theirs, content) });
  return true;
}

/** Makes a draft of a list that the server has no longer. Returns whether it has gone, and its user wants it. */
async function beginAnew(list: List, renews: () => Promise<boolean>): Promise<boolean> {
  if (!list.listId || (await fetchList(list.listId))) return false;
  if (!(await renews())) return Promise.reject();
  list.set({ listId: undefined, phantom: true });
  return true;
}

async function fetchList(listId: string): Promise<AnsweredList | undefined> {
  const [answer] = await fetchLists({ timestamps: { [listId]: NEVER }, limit: true });
  return answer;
}

function fetchLists(jsonData: { timestamps: Record<string, string>; limit: boolean }) {
  return Request.post<AnsweredList[]>({
    url: "list/sync/",
    jsonData,
    timeout: SYNC_TIMEOUT,
    accepts: Array.isArray,
  });
}

/** What users change of a list. */
function contentOf(list: List): ListContent {
  const { lastChange, ...content } = list.toStored(uploaded);
  return content as ListContent;
}

function takeOver(answered: AnsweredList): void {
  const hidden = Boolean(answered.hidden);
  const list = Lists.findBy("listId", answered.listId);
  if (!list) Lists.add(new List({ ...valuesOf(answered), id: idOfCopy(answered.listId), hidden }));
  else if (!list.dirty) list.set(answered.unchanged ? { hidden } : { ...valuesOf(answered), hidden });
}

/** The members that the server sent, as the fields of a list hold them. The device's own id is not among them. */
function valuesOf(answered: AnsweredList): Record<string, unknown> {
  const values = loaded(List, answered).getData();
  const names = Object.keys(answered).filter((name) => name !== "id" && name in values);
  return Object.fromEntries(names.map((name) => [name, values[name]]));
}
