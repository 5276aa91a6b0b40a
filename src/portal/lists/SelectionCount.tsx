import { observer } from "mobx-react-lite";
import { shortNum } from "../../base/numbers/numbers";
import { CheckMark } from "../../ui/CheckMark";

export interface Counts {
  selected: number;
  /** How many there are, listed or not. Unknown when missing or negative. */
  total: number | undefined;
  /** What one of them is called while none is selected: "Result". */
  noun: string;
  isSmallScreen?: boolean;
}

/** The start of a list's bottom bar: the box that ticks all documents, and how many are ticked. */
export const SelectionCount = observer(({ onCheckAll, ...counts }: Counts & { onCheckAll(): void }) => {
  const { selected, total } = counts;
  const checked = selected > 0 && (selected === total || undefined);
  return (
    <span className="selection-count">
      <label>
        <input
          type="checkbox"
          aria-label="Select all"
          checked={checked === true}
          ref={(box) => {
            if (box) box.indeterminate = checked === undefined;
          }}
          onChange={onCheckAll}
        />
        <span aria-hidden>
          <CheckMark checked={checked} />
        </span>
      </label>
      <output>{counterText(counts)}</output>
    </span>
  );
});

function counterText({ selected, total = -1, noun, isSmallScreen }: Counts): string {
  if (total < 0) return selected ? `${selected}${isSmallScreen ? "" : " selected"}` : "";
  const all = shortNum(total);
  if (isSmallScreen) return selected ? `${selected} / ${all}` : `${all}`;
  return selected ? `${selected} of ${all} selected` : `${all} ${noun}${total === 1 ? "" : "s"}`;
}
