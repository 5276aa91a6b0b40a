import { rivalsOf, standsInWay } from "../../src/base/templates/rivalTags.ts";
import type { Form } from "../records/Form.ts";
import type { Tag } from "../records/records.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { maySet } from "../templates/authorizedTags.ts";
import type { FormAccess } from "./FormAccess.ts";

type Tagged = Pick<Form, "tenantId" | "content">;

/**
 * The tags of a document with one more, which takes the place of others of its company's group. It isn't set where the caller
 * may not take these off.
 */
export function withTag(access: FormAccess, form: Tagged, tag: Tag, tagIds = form.content.tags): string[] {
  const rivals = rivalsOf(tag, tagsOn(access.store, form, access.caller.tenantId, tagIds));
  if (rivals.some(staysFor(access))) return tagIds;
  const leaving = new Set([tag, ...rivals].map(({ tagId }) => tagId));
  return [...tagIds.filter((each) => !leaving.has(each)), tag.tagId];
}

/** Why a document lacks some of the tags that the caller has set: a line for each that another one keeps away. */
export function tagsKeptAway(access: FormAccess, form: Tagged, tagIds: readonly string[]): string[] {
  const { store, caller } = access;
  const present = tagsOn(store, form, caller.tenantId);
  const lacking = tagIds.filter((tagId) => !form.content.tags.includes(tagId));
  return lacking
    .flatMap((tagId) => store.tags.get(tagId) ?? [])
    .flatMap((tag) => {
      const rival = rivalsOf(tag, present).find(staysFor(access));
      return rival ? standsInWay(rival, tag) : [];
    });
}

function staysFor({ store, caller }: FormAccess): (tag: Tag) => boolean {
  return ({ tagId }) => !maySet(store, caller, tagId);
}
