import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import type { Size } from "../../../base/numbers/scale";
import type { Component } from "../../../ui/Component";
import { boxStyle } from "../../../ui/components/boxStyle";
import { ComponentView } from "../../../ui/components/ComponentView";
import { useNearView } from "../../../ui/useNearView";
import type { DynamicPanel } from "./DynamicPanel";
import { RowTools } from "./RowTools";

/** What the first row that was drawn says of the others. */
interface Estimate {
  size: Size;
  /** How many rows fill a screen. */
  perScreen: number;
}

const leastSize = 32;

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

  const { drawsAll } = panel;
  return (row: Component, place: number): ReactNode => {
    if (drawsAll) return <ComponentView key={row.id} component={row} />;
    if (!estimate && row !== first) return null;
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

function estimateFrom(row: HTMLElement, body: HTMLElement): Estimate {
  const size = { width: Math.max(row.offsetWidth, leastSize), height: Math.max(row.offsetHeight, leastSize) };
  const perLine = Math.max(1, Math.floor(body.offsetWidth / size.width));
  return { size, perScreen: perLine * Math.ceil(window.innerHeight / size.height) };
}
