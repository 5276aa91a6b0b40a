import { useVirtualizer } from "@tanstack/react-virtual";
import {
  createContext,
  type MouseEvent,
  memo,
  use,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { watchBoxes } from "../../ui/panels/watchBoxes";
import { type FormEntry, FormTile, type TileHandlers } from "./FormTile";
import "./tiles.css";

export interface FormTilesProps {
  forms: readonly FormEntry[];
  /** Some of the very same entries. */
  selectedForms: readonly FormEntry[];
  /** How far they are scrolled at first. */
  initialScrollY?: number;
  onFormTileClick(event: MouseEvent, form: FormEntry): void;
  onEllipsisButtonClick(event: MouseEvent, form: FormEntry): void;
  /** The boxes change only when the host hands the new selection back. */
  onSelectedFormsChange(forms: readonly FormEntry[]): void;
}

/** Cards are at least this wide, in pixels; two still fit on a phone. */
const LEAST_WIDTH = 210;
const LEAST_WIDTH_ON_PHONES = 150;
/** A row of cards with the gap above it. */
const ROW_HEIGHT = 284;

/** Handed past the rows: a tick changes nothing in them but one card. */
const Selected = createContext<readonly FormEntry[]>([]);

/** Documents as cards. Only the rows near the view are drawn. */
export function FormTiles(props: FormTilesProps) {
  const onCheckboxChange = useCheckboxChange(props);
  const scroller = useRef<HTMLDivElement>(null);
  const [perRow, setPerRow] = useState(0);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const measure = () => element.offsetWidth && setPerRow(cardsPerRow(element.offsetWidth));
    measure();
    return watchBoxes([element], measure);
  }, []);
  return (
    <div ref={scroller} className="grid-outer-container">
      {scroller.current && perRow > 0 && (
        <Selected value={props.selectedForms}>
          <Rows
            scroller={scroller.current}
            perRow={perRow}
            forms={props.forms}
            initialScrollY={props.initialScrollY}
            onClick={props.onFormTileClick}
            onCheckboxChange={onCheckboxChange}
            onEllipsisButtonClick={props.onEllipsisButtonClick}
          />
        </Selected>
      )}
    </div>
  );
}

interface CardsProps extends TileHandlers {
  forms: readonly FormEntry[];
}

interface RowsProps extends CardsProps {
  scroller: HTMLElement;
  perRow: number;
  initialScrollY: number | undefined;
}

const Rows = memo(function Rows({ scroller, perRow, initialScrollY, forms, ...handlers }: RowsProps) {
  const virtualizer = useVirtualizer({
    count: Math.ceil(forms.length / perRow),
    getScrollElement: () => scroller,
    estimateSize: () => ROW_HEIGHT,
    initialOffset: initialScrollY,
    initialRect: { width: scroller.offsetWidth, height: scroller.offsetHeight },
    overscan: 1,
    paddingEnd: 8,
  });
  const rows = virtualizer.getVirtualItems();
  const first = rows[0]?.index ?? 0;
  const style = {
    height: virtualizer.getTotalSize(),
    paddingTop: first * ROW_HEIGHT,
    gridTemplateColumns: `repeat(${perRow}, minmax(0, 1fr))`,
    gridAutoRows: ROW_HEIGHT,
  };
  return (
    <ul className="form-tiles" aria-label="Documents" style={style}>
      <Cards {...handlers} forms={forms.slice(first * perRow, (first + rows.length) * perRow)} />
    </ul>
  );
});

function Cards({ forms, onClick, onCheckboxChange, onEllipsisButtonClick }: CardsProps) {
  const selected = use(Selected);
  return forms.map((form) => (
    <FormTile
      key={form.formId}
      form={form}
      checked={selected.includes(form)}
      onClick={onClick}
      onCheckboxChange={onCheckboxChange}
      onEllipsisButtonClick={onEllipsisButtonClick}
    />
  ));
}

/** Stays the same function while the selection changes, so that a tick redraws one tile. */
function useCheckboxChange(props: FormTilesProps): (checked: boolean, form: FormEntry) => void {
  const latest = useRef(props);
  latest.current = props;
  return useCallback((checked, form) => {
    const { selectedForms, onSelectedFormsChange } = latest.current;
    const others = selectedForms.filter((other) => other !== form);
    onSelectedFormsChange(checked ? [...others, form] : others);
  }, []);
}

function cardsPerRow(width: number): number {
  return Math.max(1, Math.floor(width / (width < 450 ? LEAST_WIDTH_ON_PHONES : LEAST_WIDTH)));
}
