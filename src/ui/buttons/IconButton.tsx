import MuiIconButton, { type IconButtonProps as MuiIconButtonProps } from "@mui/material/IconButton";
import { classNames } from "../classNames";
import { Glyph } from "../Glyph";
import type { Icon } from "../icons";
import { type MenuButtonProps, useMenu } from "../menus/useMenu";
import { aroundFileInput, FileInput, type PickedFiles } from "./FileInput";
import "./buttons.css";

export interface IconButtonProps
  extends Omit<MuiIconButtonProps, "children" | "aria-label">,
    MenuButtonProps {
  glyph: Icon;
  /** What the button does: its tip, and its name for those who can't see the icon. */
  label: string;
  /** Says more than the label, or why it is disabled. */
  tip?: string;
  /** Makes the button a switch: whether it is on. */
  pressed?: boolean;
  /** Makes the button open the file chooser. */
  files?: PickedFiles;
}

/** A button that is only an icon. */
export function IconButton(props: IconButtonProps) {
  const { glyph, label, tip = label, pressed, files, menu, menuAlign, onClick, className, ...rest } = props;
  const { attributes, opened } = useMenu({ menu, menuAlign }, onClick);
  return (
    <>
      <MuiIconButton
        aria-label={files ? undefined : label}
        aria-pressed={pressed}
        data-tip={tip}
        aria-description={tip === label ? undefined : tip}
        className={classNames("icon-button", pressed && "pressed", className)}
        {...(files && aroundFileInput)}
        {...rest}
        {...attributes}
      >
        <Glyph code={glyph} />
        {files && <FileInput {...files} disabled={rest.disabled} label={label} />}
      </MuiIconButton>
      {opened}
    </>
  );
}
