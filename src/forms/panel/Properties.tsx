import { observer } from "mobx-react-lite";
import type { MouseEvent } from "react";
import { html } from "../../base/text/html";
import { Account } from "../../core/session/Account";
import type { Form } from "../../data/documents/Form";
import { UserService } from "../../data/users/UserService";
import { Glyph } from "../../ui/Glyph";
import { glyphOf } from "../../ui/icons";
import { Markup } from "../../ui/Markup";
import { UI } from "../../ui/UI";
import type { PanelController } from "./PanelController";

const NO_TAGS =
  "This form doesn't have any tags assigned yet. To add tags, please click " +
  `<b>More Options ${glyphOf("ellipsis")}</b> on the left, and then choose <b>${glyphOf("tags")} Tags</b>.`;

/** What is known of the document beside its content: its tags. */
export const Properties = observer(({ panel }: { panel: PanelController }) => {
  const { form } = panel.inputs;
  const hasTags = Object.keys(form.tagInfo).length > 0;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tags in it are pressed
    <aside className="vexo-form-properties" onClick={(event) => showTagger(event, form)}>
      <h2>
        <Glyph code="tags" /> Tags
      </h2>
      <div className="tags-container">
        <Markup>{hasTags ? form.getTagDisplayHtmlString(true) : NO_TAGS}</Markup>
      </div>
    </aside>
  );
});

/** Tells who has put the pressed tag on the document. What the server doesn't have, only this user can have tagged. */
async function showTagger({ target }: MouseEvent, { formId = "", phantom }: Form): Promise<void> {
  const tagId = (target as Element).getAttribute("data-tagId");
  if (!tagId) return;
  const name = phantom ? html`${Account.getUser()?.name}` : await UserService.getInfoByFormTag(formId, tagId);
  UI.ghostMsg(`Tagged by<br>${name}`);
}
