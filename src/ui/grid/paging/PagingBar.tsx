/*
 * Draws the controls of a `Paging` and keeps no state of its own: choices go to `paging`, and the
 * bar is drawn again once the loaded page has become the present one. Until then the range and the
 * buttons stay as they were, so two quick clicks on the right arrow at page 2 both ask for page 3.
 * Another size leads back to page 1.
 */
import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { Entity } from "../../../base/records/Entity";
import { IconButton } from "../../buttons/IconButton";
import { Field } from "../../fields/Field";
import type { Paging } from "./Paging";

interface PagingBarProps {
  paging: Paging<Entity>;
  /**
   * The default includes 20, the size that `Paging` starts with.
   */
  sizes?: readonly number[];
  /** Stands at the left, for example how many rows are selected. */
  children?: ReactNode;
}

/** Chooses how many rows a page has, and goes from page to page. */
export const PagingBar = observer(({ paging, sizes = [10, 20, 50], children }: PagingBarProps) => (
  <div className="grid-paging">
    <span className="grid-paging-note">{children}</span>
    <Field
      type="combo"
      label="Rows per pages:"
      labelAlign="left"
      labelWidth={126}
      width={206}
      editable={false}
      forceSelection
      items={sizes.map((v) => ({ v, t: String(v) }))}
      valueField="v"
      value={paging.pageSize}
      onChange={(size: number) => paging.setPageSize(size)}
    />
    <span className="grid-paging-steps">
      {paging.range}
      <IconButton
        glyph="chevron-left"
        label="Previous page"
        disabled={paging.page === 1}
        onClick={() => paging.load(paging.page - 1)}
      />
      <IconButton
        glyph="chevron-right"
        label="Next page"
        disabled={!paging.hasNext}
        onClick={() => paging.load(paging.page + 1)}
      />
    </span>
  </div>
));
