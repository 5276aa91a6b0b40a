/*
 * Draws the two buttons that turn the pages of an open list, with the range of lines between them.
 * The field is asked for another page, and the list tells which one is shown.
 */
import { observer } from "mobx-react-lite";
import { IconButton } from "../../buttons/IconButton";
import type { ComboBox } from "../ComboBox";
import type { OpenList } from "./OpenList";

/** Goes on in a list that shows so many lines at once. */
export const ListPages = observer(({ field, list }: { field: ComboBox; list: OpenList }) => {
  const { page, pageSize, rows, hasNextPage } = list;
  // Page 2 with 10 lines a page gives 10, so four rows there read "11 - 14". An empty page shows
  // "0" instead.
  const before = (page - 1) * pageSize;
  return (
    <div className="bound-list-pages">
      <IconButton
        glyph="chevron-left"
        label="Previous page"
        disabled={page === 1}
        onClick={() => field.showPage(page - 1)}
      />
      <span>{rows.length ? `${before + 1} - ${before + rows.length}` : "0"}</span>
      <IconButton
        glyph="chevron-right"
        label="Next page"
        disabled={!hasNextPage}
        onClick={() => field.showPage(page + 1)}
      />
    </div>
  );
});
