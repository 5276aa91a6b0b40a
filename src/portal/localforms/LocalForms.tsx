/*
 * Shows the documents on the device in a grid, with a bar below it for acting on the ticked ones.
 * Both parts read the same controller, so ticking rows changes the bar's count and buttons.
 */
import { observer } from "mobx-react-lite";
import { Forms } from "../../data/documents/Forms";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { SelectionCount } from "../lists/SelectionCount";
import { LocalFormsController } from "./LocalFormsController";

export default view(LocalFormsController, (tab) => (
  <div className="portal-localforms">
    <Grid
      grid={tab.list.grid}
      className="document-list portal-localforms-grid-view"
      label="In Progress"
      inheritsFocus
    />
    <BottomBar tab={tab} />
  </div>
));

/**
 * The total comes from the store, not from the rows listed. With 2 of 5 documents ticked, the box
 * is half-checked.
 */
const BottomBar = observer(({ tab }: { tab: LocalFormsController }) => {
  const { list } = tab;
  // Submitting is wrapped in a function, or the click event would arrive as the documents to send.
  return (
    <div className="portal-bottom-bar">
      <SelectionCount
        selected={list.selected.length}
        total={Forms.records.length}
        noun="Report"
        isSmallScreen={tab.inherited("isSmallScreen")}
        onCheckAll={() => list.checkAll()}
      />
      <Button
        look="primary"
        glyph="cloud-arrow-up"
        style={{ marginLeft: "auto" }}
        disabled={!list.selected.length}
        onClick={() => tab.submit()}
      >
        Submit
      </Button>
      <IconButton glyph="ellipsis" label="Actions" menu={tab.actionMenu} menuAlign="br-tr?" />
    </div>
  );
});
