import { classNames } from "./classNames";

interface CheckMarkProps {
  /** Nothing for neither on nor off. */
  checked: boolean | undefined;
  disabled?: boolean;
  /** What a press on it stands for. */
  part?: string;
  label?: string;
}

/** A check box as a picture: thousands of them cost next to nothing, and the grid acts on the press. */
export function CheckMark({ checked, disabled, part, label }: CheckMarkProps) {
  const isMixed = checked === undefined;
  return (
    <span
      role="checkbox"
      aria-checked={isMixed ? "mixed" : checked}
      aria-disabled={disabled}
      aria-label={label}
      data-part={part}
      className={classNames("grid-check", checked && "checked", isMixed && "mixed", disabled && "disabled")}
    />
  );
}
