/*
 * Lays out the list manager as two panes: the lists on the left, the items of the selected list on
 * the right. It keeps no state of its own: the controllers hold it, and the buttons call their
 * methods. Selecting a row makes the controller replace `items`, which swaps the right pane or
 * brings back the hint.
 */
import { observer } from "mobx-react-lite";
import { Button } from "../../ui/buttons/Button";
import { SearchField } from "../../ui/fields/SearchField";
import { Grid } from "../../ui/grid/view/Grid";
import { Toolbar } from "../../ui/layouts/Toolbar";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import "../panes.css";
import type { ListItemsController } from "./ListItemsController";
import "./lists.css";
import { ManageListsController } from "./ManageListsController";

export default view(ManageListsController, (lists: ManageListsController) => {
  // `resetList` only picks the button's glyph and label; `reset` looks at the selected list
  // itself. A draft that was never uploaded is dirty but has nothing to go back to, so it gets
  // "Delete List".
  const { grid, items, mayEdit, resetList } = lists;
  return (
    <Window
      title={mayEdit ? "Manage Lists" : "View Lists"}
      fullScreen
      className="panes-window"
      onClose={() => lists.close()}
    >
      <Toolbar label="Lists">
        <SearchField autoFocus hint="Name" onSearch={(term) => grid.search(term)} />
      </Toolbar>
      <div className="panes">
        <section className={mayEdit ? "pane list-settings" : "pane list-names"}>
          <Grid grid={grid} label="Lists" />
          {mayEdit && (
            <footer className="window-foot">
              {grid.selected && (
                <Button glyph={resetList ? "arrow-rotate-left" : "trash-can"} onClick={lists.reset}>
                  {resetList ? "Discard Changes" : "Delete List"}
                </Button>
              )}
              <Button glyph="plus" look="primary" onClick={lists.addList}>
                Add List
              </Button>
            </footer>
          )}
        </section>
        {items ? (
          <ListItems items={items} />
        ) : (
          <p className="pane window-hint">Select a list to see its items.</p>
        )}
      </div>
    </Window>
  );
});

/**
 * A new `key` makes React discard the grid and mount a fresh one. Copying and the history remain
 * available when the items can't be arranged, but a list without a `listId` has its history
 * disabled.
 */
const ListItems = observer(({ items }: { items: ListItemsController }) => {
  const { list, isArranged } = items;
  // Kept in the model of the parent controller, since `items` is replaced with each selected list;
  // the edit mode thus outlasts a change of selection.
  const isEditItems = items.inherited("isEditItems");
  return (
    <section className="pane vexo-manage-list-items">
      <Grid key={items.key} grid={items.grid} label="Items" />
      {items.mayEdit && (
        <footer className="window-foot">
          {isArranged && (
            <>
              <Button
                look="text"
                pressed={isEditItems}
                onClick={() => items.setInherited("isEditItems", !isEditItems)}
              >
                {isEditItems ? "Cancel Edit" : "Edit"}
              </Button>
              <Button look="text" menu={items.translationsMenu}>
                Select Translations
              </Button>
            </>
          )}
          <Button look="text" onClick={items.copyToClipboard}>
            Copy to Clipboard
          </Button>
          {isArranged && (
            <Button look="text" onClick={items.importFromClipboard}>
              Import from Clipboard
            </Button>
          )}
          <span className="space" />
          <Button look="text" glyph="clock-rotate-left" disabled={!list.listId} onClick={items.showHistory}>
            History
          </Button>
        </footer>
      )}
    </section>
  );
});
