/*
 * Compares the opening and searching of a long list and of a deep tree in a combo field with a
 * virtualized list in plain React. Each test draws both once and then drives them from outside:
 * the field through its own methods, the baseline through plain.search, which PlainList points at
 * its state setter while rendering. A text therefore runs through linesOf to the lines, of which
 * PlainLines draws those near the view.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { useState } from "react";
import { test } from "vitest";
import { create } from "../../src/ui/Component";
import { draw, drawNow } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { drawComponent } from "../forms/openForm";

type Item = { t: string; items?: Item[] };

const upTo = <T,>(count: number, make: (index: number) => T) =>
  Array.from({ length: count }, (_, at) => make(at));
/**
 * Numbers in base 36 bring letters into the names: item 11 is "Article b" and item 9999 "Article
 * 7pr".
 */
const list = upTo(10_000, (at): Item => ({ t: `Article ${at.toString(36)}` }));
/**
 * Makes 50 countries, 500 cities and 4,500 makers, 5,050 items in all. The makers are numbered
 * without a gap from 0 to 4499, so no two have the same name.
 */
const tree = upTo(50, (country) => ({
  t: `Country ${country}`,
  items: upTo(10, (city) => ({
    t: `City ${country}-${city}`,
    items: upTo(9, (at) => ({ t: `Maker ${(country * 90 + city * 9 + at).toString(36)}` })),
  })),
}));

test.each([
  ["a list of 10,000 items", "combo", list],
  ["a tree of 5,000 items", "vexo-treecombo", tree],
] as const)("%s", async (name, type, items) => {
  const field = create(type, { items });
  const drawn = drawComponent(field);
  const baseline = draw(<PlainList items={items} />);
  // Draws after each of the two steps; in one step, React could merge them and never show the
  // list.
  const openAndClose = (open: () => void, close: () => void) => () => {
    drawNow(open);
    drawNow(close);
  };
  await compare(`Open ${name}`, {
    "plain React": openAndClose(
      () => plain.search(""),
      () => plain.search(undefined),
    ),
    Vexo: openAndClose(
      () => field.expand(),
      () => field.collapse(),
    ),
  });

  // Separate counters give both sides the same sequence of letters, however their runs are
  // interleaved. None of the letters occurs in Article, Country, City or Maker, so matches come
  // from the base-36 numbers alone.
  const turns = { plain: 0, field: 0 };
  const letters = "bdfhjpqsvwxz";
  await compare(`Type a letter into ${name}`, {
    "plain React": () => drawNow(() => plain.search(letters[turns.plain++ % letters.length])),
    Vexo: () => drawNow(() => field.enterText(letters[turns.field++ % letters.length])),
  });
  drawn.close();
  baseline.close();
  field.destroy();
});

/**
 * Does nothing until PlainList has rendered, so the baseline must be drawn before a case calls it.
 */
const plain = { search: (_text: string | undefined) => {} };

/** An input and, while there is a text to look for, the lines that match it and are in view. */
function PlainList({ items }: { items: readonly Item[] }) {
  const [text, setText] = useState<string>();
  plain.search = setText;
  // Undefined means closed and "" means open without a search, so the two must not be treated
  // alike.
  const lines = text === undefined ? undefined : linesOf(items, text);
  return (
    <>
      <input value={text ?? ""} readOnly />
      {lines && <PlainLines lines={lines} />}
    </>
  );
}

function PlainLines({ lines }: { lines: readonly Item[] }) {
  // Kept in a state and not in a ref, so that the arrival of the element renders again and the
  // virtualizer gets to see it.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller,
    // The height assumed for a line until measureElement reports the real one.
    estimateSize: () => 28,
    overscan: 8,
    initialRect: { width: 0, height: 500 },
  });
  return (
    <div ref={setScroller} style={{ position: "fixed", maxHeight: 500, overflow: "auto" }}>
      <div style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index }) => (
          <div
            key={index}
            data-index={index}
            ref={virtualizer.measureElement}
            style={{ padding: "4px 10px" }}
          >
            {lines[index].t}
          </div>
        ))}
      </div>
    </div>
  );
}

function linesOf(items: readonly Item[], text: string): Item[] {
  const lines: Item[] = [];
  for (const item of items) {
    // Without a text, nothing below is visited and each top item matches, so an opened tree shows
    // its 50 countries. With one, a parent stays if anything below it matches: "b" finds Maker b
    // and yields Country 0, City 0-1 and Maker b, in this order. The text has to be in lower case,
    // as only the names are converted.
    const below = text && item.items ? linesOf(item.items, text) : [];
    if (below.length > 0 || item.t.toLowerCase().includes(text)) lines.push(item, ...below);
  }
  return lines;
}
