import { attachedAt } from "../../src/base/entries/attachedAt.ts";
import type { Form } from "../records/Form.ts";
import type { Tag } from "../records/records.ts";
import { authorizedTags } from "../templates/authorizedTags.ts";
import { attachmentsOf } from "./attachmentsOf.ts";
import type { FormAccess } from "./FormAccess.ts";
import { notify } from "./notify.ts";
import { withTag } from "./withTag.ts";

/** A document as whoever tags it has it on the screen. */
interface Seen {
  tags: string[];
  /** Others have changed its content since. */
  isOutdated: boolean;
  /** When others had last attached files there, or deleted some. Older pages don't say it. */
  attachedAt?: string;
}

/**
 * Whoever approves a document, or turns a decision over, means what they have seen. Returns those of some new tags that would
 * decide on something else, each with the tags that it would replace.
 */
export function unseenDecisions(
  access: FormAccess,
  form: Form,
  newIds: readonly string[],
  seen: Seen,
): { tag: Tag; replaced: string[] }[] {
  const { store, caller } = access;
  const { templateId, tags } = form.content;
  const added = newIds.filter((id) => !tags.includes(id));
  if (!added.length) return [];
  const isOutdated =
    seen.isOutdated ||
    (seen.attachedAt !== undefined &&
      attachedAt(attachmentsOf(form, access), caller.userId) > seen.attachedAt);
  return authorizedTags(store, caller, templateId)
    .filter(({ tagId }) => added.includes(tagId))
    .map((tag) => {
      const next = withTag(access, form, tag);
      return { tag, replaced: tags.filter((id) => !next.includes(id)) };
    })
    .filter(({ tag, replaced }) => {
      const decides = tag.lockForm || replaced.length > 0;
      return (decides && isOutdated) || !replaced.every((id) => seen.tags.includes(id));
    });
}

/** An editor's tags without such decisions, and a line on each, of which the editor is notified, too. */
export function seenDecisions(
  access: FormAccess,
  form: Form,
  tags: string[],
  seen: Seen,
): { tags: string[]; undecided: string[] } {
  const added = tags.filter((tagId) => !seen.tags.includes(tagId));
  const unseen = unseenDecisions(access, form, added, seen);
  const undecided = unseen.map(
    ({ tag }) =>
      `"${tag.name}" wasn't set: others have changed this document meanwhile. Look at it again, then decide.`,
  );
  for (const line of undecided) notify(access.store, access.caller, form, line);
  const left = tags.filter((tagId) => !unseen.some(({ tag }) => tag.tagId === tagId));
  const standing = seen.tags.filter((tagId) => unseen.some(({ replaced }) => replaced.includes(tagId)));
  return { tags: [...new Set([...left, ...standing])], undecided };
}
