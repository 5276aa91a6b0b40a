/*
 * Shows a custom data view in a full-screen window. The frame appears once the controller has
 * fetched the page's text; it loads a fixed path, and the text reaches it by message when it
 * reports that it is empty. Until the page reports "rendered", the mask stays and printing is
 * disabled.
 */
import { customPageFrame } from "../../base/page/customPageFrame";
import { IconButton } from "../../ui/buttons/IconButton";
import { view } from "../../ui/screens";
import { Mask } from "../../ui/windows/Mask";
import { Window } from "../../ui/windows/Window";
import { CustomViewController } from "./CustomViewController";
import "./dataviews.css";

export default view(CustomViewController, (page: CustomViewController) => {
  const { name } = page.inputs.dataView;
  return (
    <Window
      title={name}
      fullScreen
      className="dataview-custom"
      tools={<IconButton glyph="print" label="Print" disabled={!page.isRendered} onClick={page.print} />}
      onClose={() => page.close()}
    >
      {page.text !== undefined && (
        <iframe ref={page.frame} title={name} src={customPageFrame.path} sandbox={customPageFrame.sandbox} />
      )}
      {/* Over the body only: a page that never says "rendered" can still be closed. */}
      <Mask text={page.isRendered ? undefined : page.loadingText} />
    </Window>
  );
});
