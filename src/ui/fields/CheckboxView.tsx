/*
 * Draws check boxes and radio buttons as a native input inside its label, where a press goes to
 * the field's toggle and the field's value decides what is checked.
 */
import { drawComponents } from "../components/ComponentView";
import { Checkbox, Radio } from "./Checkbox";
import { fieldFrame, inputProps } from "./FieldFrame";
import { TriCheckbox } from "./TriCheckbox";

drawComponents(Checkbox, (field) => drawBox(field));
drawComponents(TriCheckbox, (field) => drawBox(field, field.indeterminate));

function drawBox(field: Checkbox, indeterminate = false) {
  const { boxLabel, tooltip, fieldLabel } = field;
  // Without a field label, the box's own label has to carry the tip.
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
          // HTML has no attribute for this look, so it is set on the element itself.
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
