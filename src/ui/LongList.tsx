import { type ReactNode, useState } from "react";
import { useNearView } from "./useNearView";

interface LongListProps<Item> {
  items: readonly Item[];
  /** A guess, in pixels, for the items that were never drawn. */
  itemHeight: number;
  /** The element around each portion of the items. */
  as?: "div" | "tbody" | "ul";
  /** Draws one item, with a key. */
  children(item: Item, index: number): ReactNode;
}

const PORTION = 25;

/** Any number of items in the flow of the page, where a grid won't do. Only the portions near the view are drawn. */
export function LongList<Item>(list: LongListProps<Item>) {
  const starts = Array.from({ length: Math.ceil(list.items.length / PORTION) }, (_, n) => n * PORTION);
  return starts.map((start) => <Portion key={start} start={start} {...list} />);
}

function Portion<Item>(props: LongListProps<Item> & { start: number }) {
  const { start, itemHeight, as: Around = "div", children: draw } = props;
  const [element, setElement] = useState<Element | null>(null);
  const { isDrawn, size } = useNearView(() => element, { isNearAtFirst: start === 0 });
  const items = props.items.slice(start, start + PORTION);
  if (isDrawn) return <Around ref={setElement}>{items.map((item, n) => draw(item, start + n))}</Around>;
  // As a block, an empty part of a table has a height, too.
  return (
    <Around
      ref={setElement}
      style={{ display: "block", height: size?.height ?? items.length * itemHeight }}
    />
  );
}
