/*
 * Lists the failures it is given and closes with a boolean as the answer. The records are built
 * once from the inputs, as nothing changes while the list is open, and the grid allows no
 * selection: a retry concerns all failures together, not single rows.
 */
import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { Button } from "../../ui/buttons/Button";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { ViewController, view } from "../../ui/screens";
import type { AccessChange } from "./grants";

export interface ErrorLogInputs {
  failures: readonly { user?: string; action: AccessChange["action"]; title?: string }[];
}

class Failure extends record({ user: text(), action: text(), title: text() }) {}

/**
 * Looked up by the action of a change, so the keys must cover all its values: "delete" is shown as
 * "Delete".
 */
const actionNames = { create: "Create", update: "Update", delete: "Delete" };

/** Names the changes of access that have failed. Returns whether to send them again. */
class ErrorLogController extends ViewController<ErrorLogInputs, boolean> {
  readonly grid = new GridModel<Failure>({
    source: {
      records: this.inputs.failures.map((each) => new Failure({ ...each, action: actionNames[each.action] })),
    },
    selection: new RowSelection({ mode: "none" }),
    columns: [
      { text: "User", dataIndex: "user", width: 250, leastWidth: 120, cellWrap: true },
      { text: "Action", dataIndex: "action", width: 100, leastWidth: 80 },
      { text: "Form", dataIndex: "title", flex: 1, minWidth: 130, cellWrap: true },
    ],
  });
}

/**
 * The value given to close reaches the save that is waiting for it: true sends the failed changes
 * again, false ends the attempts and takes back those that may have arrived.
 */
export default view(ErrorLogController, ({ grid, close }) => (
  <GridWindow
    title="Sorry, the access modification could not be applied as follow"
    width={500}
    height={300}
    grid={grid}
    onClose={undefined}
    buttons={
      <>
        <Button onClick={() => close(false)}>Exit without retry</Button>
        <Button look="primary" onClick={() => close(true)}>
          Retry
        </Button>
      </>
    }
  />
));
