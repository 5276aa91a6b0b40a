import type { Form } from "../records/Form.ts";
import type { Tag } from "../records/records.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { maySet } from "../templates/authorizedTags.ts";
import type { FormAccess } from "./FormAccess.ts";

interface Tagged {
  tagIds: string[];
  /** What keeps the new tag out: another one of its group, which whoever sets it may not take off. */
  standing?: Tag;
}

/** The tags of a document with one more, which takes the place of another one of its company's group. */
export function withTag(
  { store, caller }: FormAccess,
  form: Pick<Form, "tenantId" | "content">,
  { tagId, group, tenantId }: Tag,
  tagIds = form.content.tags,
): Tagged {
  const others = tagIds.filter((each) => each !== tagId);
  const rivals = tagsOn(store, form, caller.tenantId, others).filter(
    (tag) => group && tag.group === group && tag.tenantId === tenantId,
  );
  const standing = rivals.find((rival) => !maySet(store, caller, rival.tagId));
  if (standing) return { tagIds, standing };
  const leaving = rivals.map((rival) => rival.tagId);
  return { tagIds: [...others.filter((each) => !leaving.includes(each)), tagId] };
}
