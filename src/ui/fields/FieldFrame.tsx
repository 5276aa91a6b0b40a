import type { CSSProperties, FocusEvent, ReactNode } from "react";
import { classNames } from "../classNames";
import { boxStyle, readStyle } from "../components/boxStyle";
import { isLabelAbove } from "../components/layout/arrange";
import { glyphOf } from "../icons";
import { whenLeft } from "../windows/whenLeft";
import type { BaseField } from "./BaseField";
import { FormattedText } from "./FormattedText";
import { TextField } from "./TextField";
import "./fields.css";

interface FrameOptions {
  /** Stands in place of the bordered box that inputs have. */
  bare?: boolean;
  className?: string;
  /** What floats at the field while it is open. */
  picker?: ReactNode;
}

/** What all fields look like: the label, the input with its buttons, and what is wrong with it. */
export function fieldFrame(
  field: BaseField,
  input: ReactNode,
  { bare, className, picker }: FrameOptions = {},
) {
  const { fieldLabel, activeErrors, msgTarget } = field;
  const isInvalid = activeErrors.length > 0;
  const error = activeErrors.join("\n");
  const classes = [
    "field",
    isLabelAbove(field) && "field-label-above",
    isInvalid && "invalid-field",
    field.isDisabled && "field-disabled",
  ];
  return (
    <div
      ref={field.drawnAs}
      className={classNames(...classes, className, field.cls)}
      style={boxStyle(field, {})}
    >
      {fieldLabel && fieldLabelOf(field)}
      <div
        className={classNames(bare ? "field-content" : "field-box", field.isReadOnly && "read-only")}
        style={bare ? { ...boxWidth(field), ...readStyle(field.conditionalStyle) } : boxWidth(field)}
        data-tip={(isInvalid && msgTarget === "qtip" && error) || (fieldLabel ? undefined : field.tooltip)}
      >
        {input}
        {buttonsOf(field)}
      </div>
      {isInvalid && msgTarget === "under" && (
        <div className="field-error" id={`${field.id}-error`}>
          {error}
        </div>
      )}
      {picker}
    </div>
  );
}

/** The attributes that every kind of input has. */
export function inputProps(field: BaseField) {
  const { activeErrors, msgTarget, tooltip, ariaDescription } = field;
  const errorsInTip = msgTarget === "qtip" ? activeErrors : [];
  const description = [...errorsInTip, tooltip, ariaDescription].filter(Boolean).join("\n");
  return {
    id: field.id,
    name: field.name,
    className: "field-input",
    style: inputStyle(field),
    placeholder: field.emptyText,
    disabled: field.isDisabled,
    "aria-required": !field.allowBlank || undefined,
    "aria-invalid": activeErrors.length > 0 || undefined,
    "aria-describedby": activeErrors.length && msgTarget === "under" ? `${field.id}-error` : undefined,
    "aria-description": description || undefined,
    "aria-label": field.fieldLabel ? undefined : (field.ariaLabel ?? field.emptyText),
    ...followFocus(field),
  };
}

/** Tells a field that the focus has come to the element that gets these attributes, or has left it. */
export function followFocus(field: BaseField) {
  return {
    onFocus: () => field.enter(),
    onBlur: (event: FocusEvent) => {
      const { currentTarget, relatedTarget } = event;
      if (!currentTarget.contains(relatedTarget)) whenLeft(currentTarget, event, () => field.leave());
    },
  };
}

/** The styles that the template and its rules give to what shows the value. */
export function inputStyle(field: BaseField): CSSProperties {
  const { fieldStyle, conditionalStyle } = field;
  return { ...readStyle(fieldStyle), ...readStyle(conditionalStyle) };
}

function fieldLabelOf(field: BaseField) {
  const { fieldLabel = "", labelWidth, labelSeparator, labelStyle, tooltip } = field;
  const width = labelWidth > 0 && !isLabelAbove(field) ? labelWidth : undefined;
  const flexShrink = labelWidth < 0 ? 1 : undefined; // it is the input that keeps its width
  return (
    <label
      className="field-label"
      htmlFor={field.id}
      style={{ width, flexShrink, ...readStyle(labelStyle) }}
      data-tip={tooltip}
    >
      <FormattedText>{fieldLabel}</FormattedText>
      {labelSeparator}
      {tooltip && <span className="field-help">{field.tooltipFieldLabelSuffix}</span>}
    </label>
  );
}

/** A negative label width stands for the width of the input. */
function boxWidth(field: BaseField): CSSProperties | undefined {
  if (field instanceof TextField && field.growsInWidth)
    return { flex: "none", alignSelf: "flex-start", contain: "none" };
  const { labelWidth } = field;
  return labelWidth < 0 ? { width: -labelWidth, minWidth: 0, maxWidth: "none", flex: "none" } : undefined;
}

function buttonsOf(field: BaseField) {
  const { buttons } = field;
  if (!buttons.length) return null;
  const { backgroundColor } = inputStyle(field);
  return buttons.map((button) => (
    <button
      key={button.id}
      type="button"
      tabIndex={-1}
      className="field-button"
      aria-label={button.label}
      disabled={field.isDisabled}
      style={{ backgroundColor }}
      // The input keeps the focus, and a phone its keyboard as it is.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => button.press(field)}
    >
      {glyphOf(button.glyph)}
    </button>
  ));
}
