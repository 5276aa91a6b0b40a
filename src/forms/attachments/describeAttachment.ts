/*
 * Describes an attachment as markup: its name, then when, by whom and through which partner it was
 * created, and when and by whom it was deleted. What isn't known is left out of the text.
 */
import { formatDate } from "../../base/dates/formatDate";
import { html } from "../../base/text/html";
import { Partners } from "../../data/partners/Partners";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { Attachment } from "./Attachment";

/** Where an attachment comes from and what became of it, as markup. */
export function describeAttachment(row: Attachment): string {
  const { name, createdAt, owner, partnerId, deletedAt, deletedBy } = row;
  const partner = partnerId && html` from partner ${Partners.find(partnerId)?.shortName}`;
  const created = `Created${at(createdAt)}${by(owner)}${partner || ""}`;
  // This line, with its break, exists only for an attachment that has a time of deletion.
  const deleted = deletedAt && `<br>Deleted${at(deletedAt)}${by(deletedBy)}`;
  return html`${name}<br><br>` + created + (deleted || "");
}

function at(time: string | undefined): string {
  // The phrase brings its own leading space, so a missing time leaves no gap.
  return time ? ` at ${formatDate(new Date(time), "d M Y H:i")}` : "";
}

/** The description is markup already. */
function by(userId: string | null | undefined): string {
  const user = userId && UserProfiles.find(userId);
  return user ? ` by ${user.description}` : "";
}
