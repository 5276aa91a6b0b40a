import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { classNames } from "../classNames";
import { drawComponents } from "../components/ComponentView";
import { caretBox } from "./caretBox";
import { fieldFrame } from "./FieldFrame";
import { HintField } from "./HintField";
import type { OpenList } from "./lists/OpenList";
import "./lists/lists.css";
import { PickerPanel } from "./PickerPanel";
import { textInput } from "./textInput";

drawComponents(HintField, (field) =>
  fieldFrame(field, textInput(field), {
    picker: field.isExpanded && field.list && <Hints field={field} list={field.list} />,
  }),
);

/** What is offered, right under the word that is being typed. */
const Hints = observer(({ field, list }: { field: HintField; list: OpenList }) => {
  const highlighted = useRef<HTMLDivElement>(null);
  const { rows, highlightedIndex } = list;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another line is highlighted
  useEffect(() => {
    highlighted.current?.scrollIntoView({ block: "nearest" });
  }, [highlightedIndex]);
  const input = field.inputElement;
  if (!input) return null;
  return (
    <PickerPanel field={field} at={caretBox(input)} className="bound-list-panel">
      <div role="listbox" className="bound-list" style={{ maxHeight: 300 }}>
        {rows.map(({ item }, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are pressed in the field
          // biome-ignore lint/a11y/useFocusableInteractive: the same
          <div
            key={field.itemText(item)}
            ref={index === highlightedIndex ? highlighted : undefined}
            role="option"
            aria-selected={index === highlightedIndex}
            className={classNames("bound-list-item", index === highlightedIndex && "highlighted")}
            onClick={() => field.choose(item)}
          >
            {field.itemText(item)}
          </div>
        ))}
      </div>
    </PickerPanel>
  );
});
