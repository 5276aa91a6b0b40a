import { drawComponents } from "../components/ComponentView";
import { Checkbox, Radio } from "./Checkbox";
import { fieldFrame, inputProps } from "./FieldFrame";
import { TriCheckbox } from "./TriCheckbox";

drawComponents(Checkbox, (field) => drawBox(field));
drawComponents(TriCheckbox, (field) => drawBox(field, field.indeterminate));

function drawBox(field: Checkbox, indeterminate = false) {
  const { boxLabel, tooltip, fieldLabel } = field;
  const isTipHere = tooltip && !fieldLabel;
  const box = (
    <label className="check-box" data-tip={isTipHere ? tooltip : undefined}>
      <input
        {...inputProps(field)}
        type={field instanceof Radio ? "radio" : "checkbox"}
        name={field instanceof Radio ? field.owner?.id : field.name}
        className={undefined}
        ref={(input) => {
          if (input) input.indeterminate = indeterminate;
        }}
        checked={Boolean(field.value)}
        aria-readonly={field.isReadOnly || undefined}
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
