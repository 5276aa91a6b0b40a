import "./checkMark.css";
import { classNames } from "./classNames";

interface CheckMarkProps {
  /** Nothing for neither on nor off. */
  checked: boolean | undefined;
  disabled?: boolean;
  /** What a press on it stands for. */
  part?: string;
  label?: string;
}

/** A check box as a picture: thousands of them cost next to nothing, and what holds it acts on the press. */
export function CheckMark({ checked, disabled, part, label }: CheckMarkProps) {
  const isMixed = checked === undefined;
  return (
    // biome-ignore lint/a11y/useSemanticElements: inputs would cost too much
    // biome-ignore lint/a11y/useFocusableInteractive: what holds it has the focus
    <span
      role="checkbox"
      aria-checked={isMixed ? "mixed" : checked}
      aria-disabled={disabled}
      aria-label={label}
      data-part={part}
      className={classNames("check-mark", checked && "checked", isMixed && "mixed", disabled && "disabled")}
    />
  );
}
