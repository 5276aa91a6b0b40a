import type { Icon } from "../icons";
import { Button } from "./Button";
import { IconButton } from "./IconButton";

interface Choice<Value> {
  value: Value;
  text: string;
  glyph?: Icon;
  tip?: string;
  className?: string;
  hidden?: boolean;
  disabled?: boolean;
}

interface ToggleGroupProps<Value> {
  label: string;
  choices: Choice<Value>[];
  value: Value | undefined;
  onChange: (value: Value | undefined) => void;
  /** A press on the chosen one lets go of it. */
  mayBeNone?: boolean;
  /** Shows icons only; the texts become their tips. */
  iconsOnly?: boolean;
  vertical?: boolean;
}

/** Buttons of which exactly one is pressed, or at most one. */
export function ToggleGroup<Value extends string | number>(props: ToggleGroupProps<Value>) {
  const { label, choices, value, onChange, mayBeNone, iconsOnly, vertical } = props;
  const press = (pressed: Value) => {
    if (pressed !== value) onChange(pressed);
    else if (mayBeNone) onChange(undefined);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be a flex container everywhere
    <div role="group" aria-label={label} className={vertical ? "toggle-group vertical" : "toggle-group"}>
      {choices
        .filter((choice) => !choice.hidden)
        .map(({ value: own, text, glyph, tip, className, disabled }) => {
          const shared = { pressed: own === value, tip, className, disabled, onClick: () => press(own) };
          if (iconsOnly && glyph) return <IconButton key={own} glyph={glyph} label={text} {...shared} />;
          return (
            <Button key={own} look="text" glyph={glyph} {...shared}>
              {text}
            </Button>
          );
        })}
    </div>
  );
}
