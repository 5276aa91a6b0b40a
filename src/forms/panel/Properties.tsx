/*
 * Shows the tags of the panel's form as a column of buttons beside the form, in the order of
 * `orderedTags` and the colors of `pillColors`. A click only passes the form and the tag's id on
 * to `tellTagger`; nothing is edited here. Without tags, a hint on how to add some takes the place
 * of the buttons.
 */
import { observer } from "mobx-react-lite";
import { orderedTags, pillColors } from "../../data/documents/tagPills";
import { Glyph } from "../../ui/Glyph";
import { tellTagger } from "../tags/tellTagger";
import type { PanelController } from "./PanelController";

/** What is known of the document beside its content: its tags. */
export const Properties = observer(({ panel }: { panel: PanelController }) => {
  const { form } = panel.inputs;
  const tags = orderedTags(form.tagInfo);
  return (
    <aside className="vexo-form-properties">
      <h2>
        <Glyph code="tags" /> Tags
      </h2>
      <div className="tags-container">
        {tags.length === 0 && <NoTags />}
        {tags.map(([tagId, tag]) => (
          <button
            key={tagId}
            type="button"
            className="pill tag"
            style={pillColors(tag)}
            onClick={() => tellTagger(form, tagId)}
          >
            {tag.name}
          </button>
        ))}
      </div>
    </aside>
  );
});

/**
 * The explicit spaces are needed because JSX drops whitespace at line breaks, which would join the
 * bold labels to the words around them.
 */
function NoTags() {
  return (
    <>
      This form doesn't have any tags assigned yet. To add tags, please click{" "}
      <b>
        More Options <Glyph code="ellipsis" />
      </b>{" "}
      on the left, and then choose{" "}
      <b>
        <Glyph code="tags" /> Tags
      </b>
      .
    </>
  );
}
