import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { classNames } from "../classNames";
import { drawComponents } from "../components/ComponentView";
import type { Anchor } from "../panels/useAligned";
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
    <PickerPanel field={field} at={caretBox(input)} keepsClear className="bound-list-panel">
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

/** What decides where each character of an input stands. */
const copied = [
  "font",
  "letterSpacing",
  "wordSpacing",
  "textTransform",
  "textIndent",
  "tabSize",
  "padding",
  "border",
  "boxSizing",
  "overflowWrap",
] as const;

/** The line at an input's caret, as a place on the page. Browsers don't report it: the text is laid out once more. */
function caretBox(input: HTMLInputElement | HTMLTextAreaElement): Anchor {
  const style = getComputedStyle(input);
  const copy = document.createElement("div");
  for (const name of copied) copy.style[name] = style[name];
  Object.assign(copy.style, {
    position: "fixed",
    visibility: "hidden",
    width: `${input.offsetWidth}px`,
    whiteSpace: "pre-wrap",
  });
  const caret = document.createElement("span");
  caret.textContent = "\u200b"; // takes no room, but gives the line its height
  copy.append(input.value.slice(0, input.selectionStart ?? undefined), caret);
  document.body.append(copy);
  const { offsetLeft, offsetTop, offsetHeight } = caret;
  copy.remove();

  const { left, top } = input.getBoundingClientRect();
  return {
    clientX: left + offsetLeft - input.scrollLeft,
    clientY: top + offsetTop - input.scrollTop,
    height: offsetHeight + 5,
  };
}
