/*
 * Lays out the documents browser from the controller's state. The outer component places the
 * filter panel, search bars, documents and bottom bar, and wraps the documents in a split with the
 * map while that is shown. The inner one stacks list, tiles and illustration as cards, of which
 * one is active, and puts the related documents, the loading bar and the mask over them. Both are
 * observers that read the model, the loader and FormsRemote, so a change there is enough to redraw
 * them.
 */
import { observer } from "mobx-react-lite";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { Grid } from "../../ui/grid/view/Grid";
import { Cards } from "../../ui/layouts/Cards";
import { Split } from "../../ui/layouts/Split";
import { Screen } from "../../ui/screens";
import { Mask } from "../../ui/windows/Mask";
import { BottomBar } from "./BottomBar";
import { Tree } from "./children/Tree";
import { IllustratedPlaceholder } from "./IllustratedPlaceholder";
import { Filters } from "./navigation/Filters";
import type { RemoteFormsController } from "./RemoteFormsController";
import { SearchBars } from "./SearchBars";
import { Tiles } from "./tiles/Tiles";
import "./remoteForms.css";

interface BrowserProps {
  browser: RemoteFormsController;
}

/** The tab "Portal": saved filters at the left; search, documents and bottom bar beside them. */
export const RemoteForms = observer(({ browser }: BrowserProps) => {
  const { model, map } = browser;
  // Used in both branches below. They put it under different parents, so toggling the map mounts
  // the documents anew; what must outlast that belongs in the controllers.
  const documents = <Documents browser={browser} />;
  return (
    <div className="vexo-portal-remoteforms">
      {model.prefilterVisible && <Filters filters={browser.filters} />}
      <div className="remoteformsinner">
        <SearchBars browser={browser} />
        {map.isShown ? (
          <Split
            region={map.region}
            side="right"
            label="Map"
            leastRest={320}
            panel={<Screen alias="remoteformsmap" inputs={map} parent={browser} />}
          >
            {documents}
          </Split>
        ) : (
          documents
        )}
        <BottomBar browser={browser} />
      </div>
    </div>
  );
});

/** The list, the tiles or the illustration, and over them the related documents. */
const Documents = observer(({ browser }: BrowserProps) => {
  const { model, loader, tree } = browser;
  const { illustration } = loader;
  const isLoading = FormsRemote.isLoading || tree.isLoading;
  // Without a service level the list is the only view, even if the device remembers "tiles" as
  // formViewType.
  const hasTiles = Boolean(browser.inherited("currentUser")?.serviceLevel);
  // False while related documents cover the list or the main request runs. The list is then inert,
  // so that neither pointer nor keyboard reaches rows that are hidden or about to be replaced.
  // Loading the tree alone doesn't count here, though it does for isLoading.
  const isListReachable = !tree.isShown && !FormsRemote.isLoading;
  const list = (
    <Grid
      grid={browser.list.grid}
      className="document-list"
      label="Documents"
      inheritsFocus={isListReachable}
    />
  );
  const cards = [
    { id: "grid", content: list },
    { id: "tiles", content: <Tiles tiles={browser.tiles} /> },
    {
      id: "illustration",
      content: illustration && (
        <IllustratedPlaceholder
          state={illustration}
          hasFilters={model.prefilterVisible && !browser.inherited("isSmallScreen")}
          onLoad={() => browser.forceLoadForms()}
        />
      ),
    },
  ];
  // An illustration goes before both views. With none, a service level of 1 and formViewType
  // "tiles" show the tiles; a level of 0 shows the grid.
  return (
    <div className="remoteforms-documents" aria-busy={isLoading}>
      <div className="remoteforms-listed" inert={!isListReachable}>
        <Cards
          cards={cards}
          active={illustration ? "illustration" : hasTiles ? model.formViewType : "grid"}
        />
      </div>
      <Tree tree={tree} />
      {isLoading && <div className="remoteforms-loading" role="progressbar" aria-label="Loading..." />}
      <Mask text={browser.mask.text} />
    </div>
  );
});
