/*
 * Gives counters, info fields, sliders and colour fields their markup, registered as soon as the
 * module is loaded. The first two draw a plain span of their own, the others put their content
 * into the common field frame. Values stay in the field objects: the views read them and hand
 * input back through `enterText` or `pick`. Only the slider's input keeps something itself, a
 * touch that isn't decided yet.
 */
import { observer } from "mobx-react-lite";
import { useRef } from "react";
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

// Without a text, an empty span remains: no button, and no tip.
drawComponents(InfoField, (field) => (
  <span ref={field.drawnAs} className="infofield" style={boxStyle(field)} data-tip={field.text || undefined}>
    {field.text && (
      <button type="button" aria-label={field.text}>
        {glyphOf("circle-question")}
      </button>
    )}
  </span>
));

// The number moves with the thumb: at position 0.7 in a box 236px wide it is 0.7 × 200 = 140px
// from the left, and at 1 it still starts 36px before the right end.
drawComponents(Slider, (field) => {
  const { position, shownNumber } = field;
  return fieldFrame(
    field,
    <div className="slider">
      <SliderInput field={field} />
      <output style={{ left: `calc(${position} * (100% - 36px))` }}>{shownNumber}</output>
    </div>,
    { bare: true },
  );
});

// The sample takes the typed text as its colour only while that is valid. The palette is built
// only while the field is expanded.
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

const SliderInput = observer(({ field }: { field: Slider }) => {
  const { minValue, maxValue, increment } = field;
  /** Set while a finger may still turn out to scroll the page: the number that it has touched. */
  const touched = useRef<{ text?: string }>(undefined);
  // Where the thumb stands for another number, or for none, choosing its place is no change to the browser.
  const takeThumb = () =>
    Number(field.text || Number.NaN) !== field.thumb && field.enterText(String(field.thumb));
  // The first change of a touch is only noted, since the finger may go on to scroll. A second one
  // shows that it drags: the note is dropped, and this and later numbers are entered at once. A
  // touch at 7 that is lifted enters "7" in `lift`; one dragged on to 8 enters "8" here, and
  // `lift` has nothing left to do.
  const change = (text: string) => {
    if (touched.current && touched.current.text === undefined) {
      touched.current.text = text;
      return;
    }
    touched.current = undefined;
    field.enterText(text);
  };
  // A touch without any change was on the thumb itself, so its place is taken. An empty text
  // counts as NaN there, which differs from every number; as 0 it would equal a thumb at 0, and 0
  // could never be chosen.
  const lift = () => {
    if (!touched.current) return;
    const { text } = touched.current;
    touched.current = undefined;
    if (text === undefined) takeThumb();
    else field.enterText(text);
  };
  return (
    <input
      {...inputProps(field)}
      className={undefined}
      type="range"
      min={minValue}
      max={maxValue}
      step={increment}
      value={field.thumb}
      aria-valuetext={field.shownNumber || undefined}
      disabled={field.isDisabled || field.isReadOnly}
      onChange={({ currentTarget }) => change(currentTarget.value)}
      onPointerDown={({ pointerType }) => {
        // A mouse or a pen leaves nothing pending, so its changes are entered directly.
        touched.current = pointerType === "touch" ? {} : undefined;
      }}
      onPointerUp={lift}
      onPointerCancel={() => {
        // The browser cancels the pointer when it takes the touch for scrolling: the noted number
        // is forgotten and the field keeps its value.
        touched.current = undefined;
      }}
      onClick={takeThumb}
      onKeyDown={({ key }) => /^(?:Arrow|Page|Home|End)/.test(key) && takeThumb()}
    />
  );
});
