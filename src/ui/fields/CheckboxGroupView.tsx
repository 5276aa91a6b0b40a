/*
 * Draws a group as one fieldset with its boxes in a grid, and treats the focus of any box as that
 * of the group.
 */
import type { CSSProperties } from "react";
import { ComponentView, drawComponents } from "../components/ComponentView";
import { CheckboxGroup, RadioGroup } from "./CheckboxGroup";
import { fieldFrame } from "./FieldFrame";

drawComponents(CheckboxGroup, (group) =>
  fieldFrame(
    group,
    <fieldset
      id={group.id}
      role={group instanceof RadioGroup ? "radiogroup" : undefined}
      aria-label={group.fieldLabel}
      className="box-group"
      style={columnsOf(group)}
      onFocus={() => group.enter()}
      onBlur={({ currentTarget, relatedTarget }) => {
        // Focus that moves from one box to another stays inside, so the group is left, and
        // validated, only when it goes elsewhere.
        if (!currentTarget.contains(relatedTarget)) group.leave();
      }}
    >
      {group.children.map((box) => (
        <ComponentView key={box.id} component={box} />
      ))}
    </fieldset>,
    { bare: true },
  ),
);

function columnsOf({ columns, vertical, children }: CheckboxGroup): CSSProperties {
  if (!columns)
    return { gridTemplateColumns: `repeat(${children.length || 1}, auto)`, justifyContent: "start" };
  if (!vertical) return { gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` };
  // Five boxes in two columns need three rows: three boxes fill the first column, two the second.
  return {
    gridAutoFlow: "column",
    gridTemplateRows: `repeat(${Math.ceil(children.length / columns)}, auto)`,
  };
}
