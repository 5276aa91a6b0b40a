import { Button, type ButtonProps } from "./Button";
import { FileInput, type PickedFiles } from "./FileInput";

interface FileButtonProps extends ButtonProps {
  files: PickedFiles;
}

/** A button that lets the user choose files. */
export function FileButton({ files, children, disabled, ...rest }: FileButtonProps) {
  return (
    <Button {...rest} component="span" tabIndex={-1} disabled={disabled}>
      {children}
      <FileInput {...files} disabled={disabled} label={String(children)} />
    </Button>
  );
}
