import { computed } from "mobx";
import { Roles } from "../roles/Roles";
import type { Tag } from "../tags/Tag";
import { Tags } from "../tags/Tags";
import { findTemplate } from "./findTemplate";
import type { Template } from "./Template";
import { Templates } from "./Templates";

type Partner = Template["syncFrom"];

/** A template's name. Where several have the same one, those of partners say whose they are. */
export const distinctName = distinctNames(Templates, ({ syncFrom }: { syncFrom?: Partner }) => syncFrom);

export const distinctTagName = distinctNames(Tags, giverOf);

export const distinctRoleName = distinctNames(Roles, giverOf);

function distinctNames<Origin extends object>(
  source: { readonly records: readonly { name?: string }[] },
  partnerOf: (record: Origin) => Partner | undefined,
): (record: Origin & { name?: string }) => string {
  // Kept while nobody observes it, too: lists ask for the names of all records.
  const namesakes = computed(
    () => {
      const seen = new Set<string | undefined>();
      return new Set(source.records.flatMap(({ name }) => (seen.size < seen.add(name).size ? [] : [name])));
    },
    { keepAlive: true },
  );
  return (record) => {
    const { name = "" } = record;
    if (!namesakes.get().has(name)) return name;
    const partner = partnerOf(record);
    const giver = partner?.shortName || partner?.name;
    return giver ? `${name} (${giver})` : name;
  };
}

/** A partner's tags and roles come with its templates, and are for these only. */
function giverOf({ syncInjectOriginId, templateIds }: Pick<Tag, "syncInjectOriginId" | "templateIds">) {
  return syncInjectOriginId ? templateIds.map((id) => findTemplate(id)?.syncFrom).find(Boolean) : undefined;
}
