import type { ChangeEvent } from "react";
import "./buttons.css";

/** Which files can be chosen, and who gets them. */
export interface PickedFiles {
  /** Extensions or media types, as in ".pdf,image/*". */
  accept?: string;
  multiple?: boolean;
  /** Opens the camera where there is one. */
  capture?: boolean;
  pick: (files: File[]) => unknown;
}

interface FileInputProps extends PickedFiles {
  disabled?: boolean;
  label?: string;
  onPicked?: () => void;
  /** The file chooser opens. */
  onClick?: () => void;
}

/** Leaves a button nothing but its look: the file input in it is the control. */
export const aroundFileInput = { component: "span", role: undefined, tabIndex: -1 } as const;

/** Lies unseen over a button or menu entry, which must be positioned, and opens the file chooser. */
export function FileInput({ pick, onPicked, capture, label, ...rest }: FileInputProps) {
  const change = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    const files = [...(currentTarget.files ?? [])];
    currentTarget.value = ""; // so that the same file can be chosen again
    if (files.length) pick(files);
    onPicked?.();
  };
  return (
    <input
      type="file"
      className="file-input"
      aria-label={label}
      capture={capture ? "environment" : undefined}
      onChange={change}
      {...rest}
    />
  );
}
