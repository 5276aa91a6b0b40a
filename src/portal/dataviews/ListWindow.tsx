import { observer } from "mobx-react-lite";
import { Button } from "../../ui/buttons/Button";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { ListWindowController } from "./ListWindowController";
import "./dataviews.css";

export default view(ListWindowController, (list) => {
  const { name } = list.inputs.dataViewList;
  return (
    <Window
      title={name}
      width={1024}
      height="100%"
      className="dataview-window"
      onClose={() => list.close()}
      buttons={<Actions list={list} />}
    >
      {list.grid && <Grid grid={list.grid} label={name} />}
    </Window>
  );
});

const Actions = observer(({ list }: { list: ListWindowController }) => (
  <>
    <Button disabled={list.selection.records.length === 0} onClick={() => list.selection.clear()}>
      Clear Selection
    </Button>
    <span className="space" />
    <Button look="primary" disabled={!list.grid} onClick={list.confirm}>
      Confirm Selection
    </Button>
  </>
));
