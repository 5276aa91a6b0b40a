/*
 * Wraps an unseen file input in the shared button, so that a click reaches the input.
 */
import { Button, type ButtonProps } from "./Button";
import { aroundFileInput, FileInput, type PickedFiles } from "./FileInput";

interface FileButtonProps extends ButtonProps {
  files: PickedFiles;
}

/** A button that lets the user choose files. */
export function FileButton({ files, children, disabled, ...rest }: FileButtonProps) {
  // The input's name is `String(children)`, so the children should be plain text.
  return (
    <Button {...rest} {...aroundFileInput} disabled={disabled}>
      {children}
      <FileInput {...files} disabled={disabled} label={String(children)} />
    </Button>
  );
}
