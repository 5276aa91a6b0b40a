import { html, trusted } from "../../base/text/html";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { UserService } from "../../data/users/UserService";
import { UI } from "../../ui/UI";

/** Shows who has put a tag on a document. The server knows only of the tags that were sent to it. */
export async function tellTagger({ formId = "", tagInfo }: AbstractForm, tagId: string): Promise<void> {
  const tagger = tagInfo[tagId]?.taggedHereBy ?? trusted(await UserService.getInfoByFormTag(formId, tagId));
  UI.ghostMsg(html`Tagged by<br>${tagger}`);
}
