import { boxStyle } from "../components/boxStyle";
import { drawComponents } from "../components/ComponentView";
import { glyphOf } from "../icons";
import { ColorField } from "./ColorField";
import { Counter } from "./Counter";
import { fieldFrame, inputProps } from "./FieldFrame";
import { InfoField } from "./InfoField";
import { Palette } from "./Palette";
import { PickerPanel } from "./PickerPanel";
import { Slider } from "./Slider";
import { textInput } from "./textInput";

drawComponents(Counter, (counter) => (
  <span ref={counter.drawnAs} className="counter" style={boxStyle(counter)}>
    {counter.text}
  </span>
));

drawComponents(InfoField, (field) => (
  <span ref={field.drawnAs} className="infofield" style={boxStyle(field)} data-tip={field.text || undefined}>
    {field.text && (
      <button type="button" aria-label={field.text}>
        {glyphOf("circle-question")}
      </button>
    )}
  </span>
));

drawComponents(Slider, (field) => {
  const { minValue, maxValue, increment, position } = field;
  // An empty slider stands at its least value: to the browser, choosing that one is no change.
  const takeLeast = () => !field.text && field.enterText(String(minValue));
  return fieldFrame(
    field,
    <div className="slider">
      <input
        {...inputProps(field)}
        className={undefined}
        type="range"
        min={minValue}
        max={maxValue}
        step={increment}
        value={field.text || minValue}
        disabled={field.isDisabled || field.isReadOnly}
        onChange={({ currentTarget }) => field.enterText(currentTarget.value)}
        onClick={takeLeast}
        onKeyDown={({ key }) => ["Home", "ArrowLeft", "ArrowDown"].includes(key) && takeLeast()}
      />
      <output style={{ left: `calc(${position} * (100% - 36px))` }}>{field.text}</output>
    </div>,
    { bare: true },
  );
});

drawComponents(ColorField, (field) =>
  fieldFrame(
    field,
    <>
      <span className="color-sample" style={{ backgroundColor: field.isValid() ? field.text : undefined }} />
      {textInput(field)}
    </>,
    {
      picker: field.isExpanded && (
        <PickerPanel field={field} label="Colours">
          <Palette
            colors={field.colors}
            chosen={field.picked}
            highlighted={field.highlighted}
            pick={(color) => field.pick(color)}
          />
        </PickerPanel>
      ),
    },
  ),
);
