import { compareStructural } from "mobx";
import { inPortions } from "../../platform/inPortions";
import type { AbstractForm } from "../documents/AbstractForm";
import { Forms } from "../documents/Forms";
import { type TagInfo, tagInfoOf } from "../documents/tagPills";
import { takeOver } from "../documents/takeOver";
import type { Tag } from "../tags/Tag";
import { Tags } from "../tags/Tags";
import { FormsRemote } from "./FormsRemote";
import { FormsRemoteChildren } from "./FormsRemoteChildren";

export type TagInfos = Readonly<Record<string, TagInfo>>;
/** By the ids of changed tags. A deleted one has nothing left to show. */
type Changes = Readonly<Record<string, TagInfo | null>>;

const otherTabs = globalThis.document && new BroadcastChannel("ChangedTags");
otherTabs?.addEventListener("message", ({ data }: MessageEvent<Changes>) => {
  void showInLists(data);
  if (Tags.isLoaded) Tags.load({ silent: true }).catch(() => undefined); // what is there stays
});

/** What documents show of some tags, by the tags' ids. */
export function tagInfosOf(tags: readonly Tag[]): TagInfos {
  return Object.fromEntries(tags.map((tag) => [tag.tagId, tagInfoOf(tag)]));
}

/** Documents carry what they show of their tags: the listed ones take over what is different now, in all tabs. */
export async function showChangedTags(before: TagInfos, now: TagInfos): Promise<void> {
  const changed = Object.keys(before).filter((tagId) => !compareStructural(before[tagId], now[tagId]));
  if (!changed.length) return;
  const changes = Object.fromEntries(changed.map((tagId) => [tagId, now[tagId] ?? null]));
  otherTabs?.postMessage(changes);
  // Other tabs have the device's documents from here. One that is open for editing is written there.
  const closed = Forms.records.filter(({ editCached }) => !editCached);
  await Promise.all([showInLists(changes), showIn(closed, changes)]);
}

function showInLists(changes: Changes): Promise<void> {
  return showIn([...FormsRemote.records, ...FormsRemoteChildren.nodes], changes);
}

function showIn(forms: readonly AbstractForm[], changes: Changes): Promise<void> {
  return inPortions(forms, (form) => {
    const own = Object.entries(form.tagInfo);
    if (!own.some(([tagId]) => tagId in changes)) return;
    const tagInfo = own.map(([tagId, info]) => [
      tagId,
      tagId in changes ? changes[tagId] && { ...info, ...changes[tagId] } : info,
    ]);
    takeOver(form, { tagInfo: Object.fromEntries(tagInfo.filter(([, info]) => info)) });
  });
}
