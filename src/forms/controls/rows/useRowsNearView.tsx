import { observer } from "mobx-react-lite";
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from "react";
import type { Size } from "../../../base/numbers/scale";
import type { Component } from "../../../ui/Component";
import { boxStyle } from "../../../ui/components/boxStyle";
import { ComponentView } from "../../../ui/components/ComponentView";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { useNearView } from "../../../ui/useNearView";
import type { DynamicPanel } from "./DynamicPanel";
import { RowTools } from "./RowTools";

/** What the first row that was drawn says of the others. */
interface Estimate {
  size: Size;
  /** How many rows fill a screen. */
  perScreen: number;
  /** From one row to the next, when they stand one below the other. */
  pitch: number;
}

const LEAST_SIZE = 32;
/** So many rows that stand one below the other share one empty box, until the view first comes near it. */
const STRETCH_LENGTH = 25;

/**
 * Returns how to draw the rows of a panel: those near the view as they are, the others as empty boxes of their size.
 * The first row is drawn alone and measured before anything is painted.
 */
export function useRowsNearView(panel: DynamicPanel, body: HTMLElement | null) {
  const [estimate, setEstimate] = useState<Estimate>();
  const first = estimate ? undefined : panel.children.find((row) => !row.hidden);
  useLayoutEffect(() => {
    if (body && first?.element) setEstimate(estimateFrom(first.element, body));
  }, [body, first]);

  const [reached, setReached] = useState<ReadonlySet<number>>(new Set([0]));
  const reach = useCallback((stretch: number) => setReached((before) => new Set(before).add(stretch)), []);

  const { drawsAll } = panel;
  const isColumn = ["vbox", "auto"].includes(readLayout(panel).type);
  return (row: Component, place: number): ReactNode => {
    if (drawsAll) return <ComponentView key={row.id} component={row} />;
    if (!estimate && row !== first) return null;
    const stretch = Math.floor(place / STRETCH_LENGTH);
    if (estimate && isColumn && !reached.has(stretch) && stretch * STRETCH_LENGTH >= estimate.perScreen) {
      if (place % STRETCH_LENGTH > 0) return null;
      return <Stretch key={stretch} panel={panel} index={stretch} pitch={estimate.pitch} onNear={reach} />;
    }
    const isNearAtFirst = !estimate || place < estimate.perScreen;
    return (
      <RowSlot
        key={row.id}
        panel={panel}
        row={row}
        usualSize={estimate?.size}
        isNearAtFirst={isNearAtFirst}
      />
    );
  };
}

interface SlotProps {
  panel: DynamicPanel;
  row: Component;
  usualSize: Size | undefined;
  isNearAtFirst: boolean;
}

const RowSlot = observer(({ panel, row, usualSize, isNearAtFirst }: SlotProps) => {
  const placeholder = useRef<HTMLDivElement>(null);
  const isWanted = Boolean(row.get("isWanted"));
  const { isDrawn, size = usualSize } = useNearView(() => placeholder.current ?? row.element, {
    isNearAtFirst,
    isWanted,
  });
  // Making a row can change other things on the page, which must not happen while it renders.
  const unmade = isDrawn && row.isDeferred ? row : undefined;
  useLayoutEffect(() => unmade?.makeParts(), [unmade]);
  if (row.hidden) return null;
  if (!isDrawn || unmade)
    return <div ref={placeholder} className="row-placeholder" style={{ ...size, ...boxStyle(row) }} />;
  return (
    <>
      <ComponentView component={row} />
      <RowTools panel={panel} row={row} />
    </>
  );
});

interface StretchProps {
  panel: DynamicPanel;
  index: number;
  pitch: number;
  onNear: (index: number) => void;
}

const Stretch = observer(({ panel, index, pitch, onNear }: StretchProps) => {
  const box = useRef<HTMLDivElement>(null);
  const start = index * STRETCH_LENGTH;
  const rows = panel.children.slice(start, start + STRETCH_LENGTH).filter((row) => !row.hidden);
  const isWanted = rows.some((row) => row.get("isWanted"));
  const { isDrawn } = useNearView(() => box.current, { isNearAtFirst: false, isWanted });
  useLayoutEffect(() => {
    if (isDrawn) onNear(index);
  }, [isDrawn, onNear, index]);
  return <div ref={box} className="row-stretch" style={{ height: rows.length * pitch }} />;
});

function estimateFrom(row: HTMLElement, body: HTMLElement): Estimate {
  const size = {
    width: Math.max(row.offsetWidth, LEAST_SIZE),
    height: Math.max(row.offsetHeight, LEAST_SIZE),
  };
  const perLine = Math.max(1, Math.floor(body.offsetWidth / size.width));
  const { marginTop, marginBottom } = getComputedStyle(row);
  return {
    size,
    perScreen: perLine * Math.ceil(window.innerHeight / size.height),
    pitch: size.height + Number.parseFloat(marginTop) + Number.parseFloat(marginBottom),
  };
}
