/*
 * Draws one document with its navigation bar on top, the pages below, and a mask over the pages
 * while the panel has a text for it. State lives in `PanelController`; the components here observe
 * it and draw again when the active page or the mask text changes. The section's width is measured
 * at the root and handed down, so that the bar and the CSS class agree on what a small screen is.
 * Clicks go back to the controller or, for a tag, to `tellTagger`.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { orderedTags, pillColors } from "../../data/documents/tagPills";
import { classNames } from "../../ui/classNames";
import { ComponentView } from "../../ui/components/ComponentView";
import { Glyph } from "../../ui/Glyph";
import { Cards } from "../../ui/layouts/Cards";
import { Split } from "../../ui/layouts/Split";
import { view } from "../../ui/screens";
import { useWidth } from "../../ui/useWidth";
import { Mask } from "../../ui/windows/Mask";
import { windowStack } from "../../ui/windows/WindowStack";
import "../controls";
import { focusFirstField } from "../controls/focusFirstField";
import { tellTagger } from "../tags/tellTagger";
import { NavigationBar } from "./NavigationBar";
import { PanelController } from "./PanelController";
import "./formPanel.css";

/** Below this width the pages are turned in a row of their own. */
const SMALL_SCREEN = 640;

/** One document, page by page. */
export default view(PanelController, (panel) => <FormPanel panel={panel} />);

const FormPanel = observer(({ panel }: { panel: PanelController }) => {
  // Kept in state, not in a ref object: setting it draws the panel once more, and only then does
  // `useWidth` get the element instead of null.
  const [element, setElement] = useState<HTMLElement | null>(null);
  const width = useWidth(element);
  const { mode } = panel.inputs;
  // The designer's bar has room for the pages at any width.
  const isSmallScreen = width > 0 && width < SMALL_SCREEN && mode !== "design";
  // In the other modes, `design` among them, the pages fill the body alone, without the Properties
  // beside them.
  const hasProperties = mode === "enabled" || mode === "disabled";
  return (
    <section
      ref={setElement}
      className={classNames(
        "vexo-formpanel",
        isSmallScreen && "small-screen",
        mode === "disabled" && "reading",
      )}
    >
      <NavigationBar panel={panel} width={width} isSmallScreen={isSmallScreen} />
      <div ref={mode === "design" ? panel.design.drawnIn : undefined} className="form-body">
        {hasProperties ? (
          <Split
            region={panel.properties}
            side="right"
            label="Properties"
            collapsible
            panel={<Properties panel={panel} />}
          >
            <Pages panel={panel} />
          </Split>
        ) : (
          <Pages panel={panel} />
        )}
        <Mask text={panel.pageMaskText} overWindows={panel.pages.mask.overWindows} />
      </div>
    </section>
  );
});

const Pages = observer(({ panel }: { panel: PanelController }) => {
  const { activePage, pages } = panel;
  const { mode } = panel.inputs;
  // `isValidating` is read when the effect runs but isn't among its dependencies. A check that
  // turns the page therefore keeps the focus where it put it, and the end of the check doesn't
  // move it either.
  useEffect(() => {
    // Whoever exits or submits is shown what is wrong, and hasn't turned the page.
    if (activePage && mode === "enabled" && !panel.isValidating)
      focusFirstField(activePage, { ifSeen: true });
    if (activePage?.element && mode === "disabled") windowStack.inheritFocus(activePage.element);
  }, [panel, activePage, mode]);
  // Skipped pages get a card too, because the active one is picked by id and not by position. It
  // is the bar that offers only `shownPages`.
  return (
    <Cards
      active={activePage?.id}
      cards={pages.children.map((page) => ({ id: page.id, content: <ComponentView component={page} /> }))}
    />
  );
});

/** What is known of the document beside its content: its tags. */
const Properties = observer(({ panel }: { panel: PanelController }) => {
  const { form } = panel.inputs;
  // Pairs of tag id and tag: the id isn't part of what is drawn, but `tellTagger` gets it with the
  // form.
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
 * The words and glyphs repeat those of the menu button and its first entry in `NavigationBar`;
 * whoever renames or moves one of them there has to change this text too.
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
