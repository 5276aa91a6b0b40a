/*
 * Draws single check boxes and radio buttons as well as groups of them. Single boxes share one
 * function, which tells the two kinds apart by the field's class. A group draws its children
 * through `ComponentView`, so each box keeps its own view, and lays them out in columns as wide as
 * the longest word of the labels needs. The checked look comes from the field's value, and a
 * change is handed back to the field by `toggle`.
 */
import type { CSSProperties } from "react";
import { ComponentView, drawComponents } from "../components/ComponentView";
import { Checkbox, Radio, TriCheckbox } from "./Checkbox";
import { CheckboxGroup, RadioGroup } from "./CheckboxGroup";
import { fieldFrame, followFocus, inputProps } from "./FieldFrame";

drawComponents(Checkbox, (field) => drawBox(field));
drawComponents(TriCheckbox, (field) => drawBox(field, field.indeterminate));

drawComponents(CheckboxGroup, (group) =>
  fieldFrame(
    group,
    <fieldset
      id={group.id}
      role={group instanceof RadioGroup ? "radiogroup" : undefined}
      aria-label={group.fieldLabel}
      className="box-group"
      style={columnsOf(group)}
      {...followFocus(group)}
    >
      {group.children.map((box) => (
        <ComponentView key={box.id} component={box} />
      ))}
    </fieldset>,
    { bare: true },
  ),
);

function drawBox(field: Checkbox, indeterminate = false) {
  const { boxLabel, tooltip, fieldLabel } = field;
  const isTipHere = tooltip && !fieldLabel;
  const isRadio = field instanceof Radio;
  const box = (
    <label className="check-box" data-tip={isTipHere ? tooltip : undefined}>
      <input
        {...inputProps(field)}
        type={isRadio ? "radio" : "checkbox"}
        name={isRadio ? field.owner?.id : field.name}
        className={undefined}
        ref={(input) => {
          // The third look exists only as a property of the DOM element, not as an attribute, so
          // it is set here. The function is a new one at each drawing, so React calls it again and
          // the property follows the field.
          if (input) input.indeterminate = indeterminate;
        }}
        checked={Boolean(field.value)}
        {...(field.isReadOnly && { [isRadio ? "aria-disabled" : "aria-readonly"]: true })}
        onChange={() => field.toggle()}
      />
      {boxLabel && (
        <span>
          {boxLabel}
          {isTipHere && <span className="field-help">{field.tooltipFieldLabelSuffix}</span>}
        </span>
      )}
    </label>
  );
  return fieldFrame(field, box, { bare: true });
}

/** As many columns as the group is set to, and fewer where a word wouldn't fit. */
function columnsOf({ columns, vertical, children }: CheckboxGroup): CSSProperties {
  if (!columns) return { display: "flex", flexWrap: "wrap" };
  const words = children.flatMap((box) => String(box.boxLabel ?? "").split(/\s+/));
  // A label can wrap between words but not within one, so only the longest word counts. The 0
  // covers a group without boxes, for which `Math.max` would give minus infinity.
  const widest = `calc(var(--check-box-room) + ${Math.max(...words.map((word) => word.length), 0)}ch)`;
  // Columns of text are filled one after the other.
  if (vertical) return { display: "block", columns: `${columns} ${widest}` };
  const share = `calc(${100 / columns}% - var(--check-box-gap))`;
  // With 4 columns the share is 25% less the gap, so four fit and a fifth doesn't. Where the
  // longest word needs more than that share, `auto-fill` makes fewer columns. The limit of 100%
  // keeps a single column from growing wider than the group.
  return { gridTemplateColumns: `repeat(auto-fill, minmax(min(max(${widest}, ${share}), 100%), 1fr))` };
}
