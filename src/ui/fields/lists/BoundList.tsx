/*
 * Draws the open list of a combo box, plain or as a tree, and draws only the lines near the
 * visible part. `OpenList` holds the rows, the highlighted item and the page, while the field
 * decides what is chosen and how an item reads. Pointer moves go to the list and clicks to the
 * field, and the observers draw what changes. A reaction beside the drawing scrolls to the line
 * that has to be in view. Lists with pages get buttons below the lines.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { reaction } from "mobx";
import { observer } from "mobx-react-lite";
import { type MouseEvent, type ReactNode, useEffect, useRef } from "react";
import { html } from "../../../base/text/html";
import { IconButton } from "../../buttons/IconButton";
import { CheckMark } from "../../CheckMark";
import { classNames } from "../../classNames";
import { glyphOf } from "../../icons";
import { Markup } from "../../Markup";
import { pageSize } from "../../pageSize";
import type { ComboBox } from "../ComboBox";
import { isMobile } from "../device";
import { PickerPanel } from "../PickerPanel";
import { type ListItem, valueIn } from "./items";
import "./lists.css";
import type { ListRow, OpenList } from "./OpenList";

/** The open list of a field: only the lines in view are drawn, however many there are. */
export const BoundList = observer(({ field, list }: { field: ComboBox; list: OpenList }) => {
  const scroller = useRef<HTMLDivElement>(null);
  const { rows, highlighted } = list;
  // The height of 500 stands in until the scroller has been measured, so that the first drawing
  // already has lines. It equals the greatest height that the list has on a desktop.
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    // A guess that holds until a line is drawn. `measureElement` then takes its real height, and
    // finds out which line it is by `data-index`.
    estimateSize: () => (isMobile ? 40 : 28),
    overscan: 3,
    paddingStart: 4,
    paddingEnd: 4,
    initialRect: { width: 0, height: 500 },
  });
  // The reaction scrolls when the list opens and each time the index changes. With "auto" a line
  // that is already in view moves nothing, and -1 is passed over. The effect returns the function
  // that ends the reaction, so none is left behind when the list closes or is replaced.
  useEffect(
    () =>
      reaction(
        () => list.indexInView,
        (index) => index >= 0 && virtualizer.scrollToIndex(index, { align: "auto" }),
        { fireImmediately: true },
      ),
    [list, virtualizer],
  );

  // Only trees are stretched over the whole width, and only on a page narrower than the field's
  // limit.
  const isStretched = field.isTreeCombo && pageSize.width < field.maxWindowWidthToStretchPicker;
  return (
    <PickerPanel
      field={field}
      keepsClear
      typed={field.typedText ?? ""}
      className="bound-list-panel"
      style={isStretched ? { width: "100vw" } : undefined}
    >
      <div
        ref={scroller}
        id={`${field.id}-list`}
        {...listRole(field)}
        className="bound-list"
        style={{ maxHeight: isMobile ? Math.round(window.innerHeight * 0.36) : 500 }}
      >
        {field.isListLoading && <div className="bound-list-note">Loading...</div>}
        {!rows.length && !field.isListLoading && <div className="bound-list-note">{field.noItemsText}</div>}
        <div className="bound-list-room" style={{ height: virtualizer.getTotalSize() }}>
          <div style={{ transform: `translateY(${virtualizer.getVirtualItems()[0]?.start ?? 0}px)` }}>
            {virtualizer.getVirtualItems().map(({ index }) => (
              <Line
                key={index}
                field={field}
                list={list}
                row={rows[index]}
                index={index}
                isHighlighted={rows[index].item === highlighted}
                measure={virtualizer.measureElement}
              />
            ))}
          </div>
        </div>
      </div>
      {list.isPaged && <ListPages field={field} list={list} />}
    </PickerPanel>
  );
});

/**
 * `index` counts within the rows shown now, not within all that match. It goes into the line's id,
 * which the input refers to.
 */
interface LineProps {
  field: ComboBox;
  list: OpenList;
  row: ListRow;
  index: number;
  isHighlighted: boolean;
  measure: (element: HTMLElement | null) => void;
}

const Line = observer(({ field, list, row, index, isHighlighted, measure }: LineProps) => {
  const { item, depth, branch } = row;
  const isChosen = field.isChosen(item);
  // The extra step puts a leaf's text about level with that of a branch beside it. At depth 1 a
  // branch starts at 10 + 18 = 28 pixels, and a leaf at 10 + 36 = 46.
  const indent = field.isTreeCombo && !branch ? depth + 1 : depth; // a leaf has no arrow before it
  // A click goes to the field even for an item that can't be chosen, which only looks different
  // here. Pointer moves come in great numbers, but `pointAt` returns at once if the item is
  // already highlighted.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its role comes with `lineRole`
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are pressed in the field
    <div
      ref={measure}
      id={`${field.id}-${index}`}
      data-index={index}
      {...lineRole(field, row)}
      className={classNames(
        "bound-list-item",
        (branch || field.multiSelect || field.drawItem) && "in-parts",
        isHighlighted && "highlighted",
        isChosen && "chosen",
        !field.isChoosable(item) && "parent",
        field.itemCls,
      )}
      style={{ paddingLeft: 10 + indent * 18 }}
      onClick={() => field.pick(item)}
      onMouseMove={() => list.pointAt(item)}
    >
      {branch && <Branch list={list} row={row} />}
      {field.multiSelect && !branch && (
        <span className="bound-list-tick" aria-hidden>
          <CheckMark checked={isChosen} />
        </span>
      )}
      <span>{drawItem(field, item)}</span>
    </div>
  );
});

function drawItem(field: ComboBox, item: ListItem): ReactNode {
  // A row template goes before the field's own drawing, and that before the plain text. An empty
  // text becomes a non-breaking space, so that the line keeps its height.
  if (!field.rowTpl) return field.drawItem?.(item) ?? (field.itemText(item) || "\u00a0");
  // Called for each placeholder with the name in it. Both "{name}" and "{name:short}" give the
  // item's "name", as what follows the colon is matched but not used. A missing value leaves
  // nothing.
  const member = (_: string, name: string) => html`${String(valueIn(item, name) ?? "")}`;
  return <Markup>{String(field.rowTpl).replace(/\{([\w-]+)(?::\w+)?\}/g, member)}</Markup>;
}

function Branch({ list, row }: { list: OpenList; row: ListRow }) {
  const toggle = (event: MouseEvent) => {
    // Without this the click would also reach the line and pick the item that was only to be
    // opened or closed.
    event.stopPropagation();
    list.toggle(row.item);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the line itself says whether it is open
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are pressed in the field
    <span className="bound-list-branch" onClick={toggle}>
      {glyphOf(row.branch === "open" ? "caret-down" : "caret-right")}
    </span>
  );
}

function listRole({ isTreeCombo, multiSelect }: ComboBox) {
  // Has to fit `lineRole`: a tree holds tree items, a list box holds options.
  return { role: isTreeCombo ? "tree" : "listbox", "aria-multiselectable": multiSelect };
}

function lineRole(field: ComboBox, { item, depth, branch }: ListRow) {
  const selected = { "aria-selected": field.isChosen(item) };
  if (!field.isTreeCombo) return { role: "option", ...selected };
  // Levels are counted from 1 for screen readers, but depth from 0. A leaf has no `branch`, so its
  // `aria-expanded` is undefined and left out, while a closed branch says false.
  return {
    role: "treeitem",
    ...selected,
    "aria-level": depth + 1,
    "aria-expanded": branch && branch === "open",
  };
}

/** The buttons that turn the pages of a long list. */
const ListPages = observer(({ field, list }: { field: ComboBox; list: OpenList }) => {
  const { page, pageSize, rows, hasNextPage } = list;
  // The lines on the pages before this one: page 3 with 25 lines a page gives 50, and a full page
  // reads "51 - 75". A list without pages has an infinite page size, which would give NaN here, so
  // this is drawn for paged lists only.
  const before = (page - 1) * pageSize;
  // The next page is offered by `hasNextPage`. Where the field has a query the total isn't known,
  // so a full page is taken as a sign of more.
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
