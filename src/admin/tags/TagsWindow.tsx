/*
 * Draws the company's tags with a search field and the buttons to add and delete. The grid and
 * both actions come from the controller, search terms go straight to the grid, and deleting needs
 * a selected tag.
 */
import { Button } from "../../ui/buttons/Button";
import { SearchField } from "../../ui/fields/SearchField";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { TagsController } from "./TagsController";

export default view(TagsController, ({ grid, addTag, removeTag }: TagsController) => (
  <GridWindow
    title="Manage Tags"
    grid={grid}
    bar={
      <SearchField
        autoFocus
        hint="Name, group, templates, roles, users"
        onSearch={(term) => grid.search(term)}
      />
    }
    buttons={
      <>
        <Button glyph="trash-can" disabled={!grid.selected} onClick={removeTag}>
          Delete Tag
        </Button>
        <Button glyph="plus" look="primary" onClick={addTag}>
          Add Tag
        </Button>
      </>
    }
  />
));
