import { observer } from "mobx-react-lite";
import { EmbeddedHost } from "../../../core/embedding/EmbeddedHost";
import type { TilesController } from "./TilesController";

/** The listed documents as tiles, which the embedded layer draws. */
export const Tiles = observer(({ tiles }: { tiles: TilesController }) => (
  <div className="vexo-remote-forms-tiles" onScrollCapture={tiles.onScroll}>
    <EmbeddedHost
      componentName="VexoFormTiles"
      props={{
        forms: tiles.forms,
        selectedForms: tiles.selectedForms,
        initialScrollY: tiles.scrollY,
        onFormTileClick: tiles.viewForm,
        onEllipsisButtonClick: tiles.showContextMenu,
        onSelectedFormsChange: tiles.onSelectedFormsChange,
      }}
    />
  </div>
));
